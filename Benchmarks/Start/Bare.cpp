// The baseline for start-up: the smallest SDL program that shows a frame.
#include <SDL.h>

int main(int, char**) {
    SDL_Init(SDL_INIT_VIDEO);
    SDL_Window* window = SDL_CreateWindow("bare", 0, 0, 1080, 1920, 0);
    SDL_Renderer* renderer = SDL_CreateRenderer(window, -1, 0);
    SDL_SetRenderDrawColor(renderer, 40, 30, 90, 255);
    SDL_RenderClear(renderer);
    SDL_RenderPresent(renderer);
    SDL_Quit();
}

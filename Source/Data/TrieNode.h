// A set of words as a tree of letters, starting at this node. Its search finds a word also with other letters in
// between.
//     TrieNode<char32_t> words;
//     words.Insert(U"bad"sv);
//     words.SearchWord(U"b-a-d"sv);  // {0, 2, 4}
#pragma once

#include <algorithm>
#include <cstddef>
#include <unordered_map>
#include <vector>

template <class T>
class TrieNode {
  public:
    template <class Word>
    void Insert(const Word& word) {
        size_t at = 0;
        for (const T& letter : word) {
            at = nodes[at].children.try_emplace(letter, nodes.size()).first->second;
            if (at == nodes.size()) nodes.emplace_back();
        }
        nodes[at].isEndOfWord = true;
    }

    template <class Word>
    bool Search(const Word& word) const {  // Whether exactly this word was inserted.
        size_t at = 0;
        for (const T& letter : word) {
            auto child = nodes[at].children.find(letter);
            if (child == nodes[at].children.end()) return false;
            at = child->second;
        }
        return nodes[at].isEndOfWord;
    }

    // Walks along the text and skips letters that don't continue the word. Returns the positions of the word's letters,
    // or nothing. A word that begins a longer one is found only as a part of that.
    template <class Text>
    std::vector<size_t> SearchWord(const Text& text) const {
        Steps steps;
        return SearchWord(text, 0, steps);
    }

    // Searches from a later position. To search one text from many positions in linear time, go from left to right and
    // pass the same `steps`.
    using Steps = std::vector<size_t>;  // Where the text goes on with a letter below each node.
    template <class Text>
    std::vector<size_t> SearchWord(const Text& text, size_t place, Steps& steps) const {
        steps.resize(nodes.size());
        std::vector<size_t> places;
        for (size_t at = 0;; ++place) {
            const auto& children = nodes[at].children;
            size_t& next = steps[at];
            for (next = std::max(next, place); next < text.size() && !children.contains(text[next]);) ++next;
            if (next >= text.size()) return {};
            places.push_back(place = next);
            at = children.at(text[next]);
            if (nodes[at].children.empty()) return places;
        }
    }

  private:
    struct Node {
        std::unordered_map<T, size_t> children;  // Indices into `nodes`, so that long words need no deep recursion.
        bool isEndOfWord = false;
    };
    std::vector<Node> nodes = std::vector<Node>(1);  // The first is the root.
};

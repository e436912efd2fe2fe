#pragma once

#include <juce_core/juce_core.h>

class SvgElement;

// The rules of a drawing's style elements. Their selectors name elements, ids and classes, also of what stands around the
// element; rules for other media than the screen, for a state or a position are left out.
class SvgStyles
{
public:
    void Add (const juce::String& styleSheet);

    // What the rules and its own style attribute say of an element. The attribute counts more than a rule, a more specific rule
    // more than others, a later one more than those before it.
    juce::StringPairArray Find (const SvgElement& element) const;

    // Whether a rule that was left out could give a colour to what seems to have none.
    bool MayPaintMore() const { return mayPaintMore; }

private:
    struct Property
    {
        juce::String name, value;
        bool isImportant;
    };
    using Properties = std::vector<Property>;
    struct Part
    {
        juce::StringArray marks; // all of them on one element
        bool isParent;           // of the next one; else it may lie further out
    };
    struct Rule
    {
        std::vector<Part> parts; // the last one is the element itself
        int weight;
        std::shared_ptr<const Properties> properties;
    };

    static Properties Read (const juce::String& text);
    void AddRule (const juce::String& selector, const std::shared_ptr<const Properties>& properties);
    static bool Fits (const Rule& rule, const SvgElement& element);

    std::vector<Rule> rules; // the strongest last
    bool mayPaintMore = false;
};

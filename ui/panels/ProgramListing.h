#pragma once

#include "ui/panels/MDILine.h"
#include "view3d/View.h"

class Comp_GCode;

// The slider under the listing walks along the tool path; its value is a share of the path.
class Comp_Sim : public juce::Component, private juce::Slider::Listener
{
public:
    explicit Comp_Sim (Comp_GCode& listing);

    void resized() override { slider.setBounds (getLocalBounds()); }
    juce::Slider& GetSlider() { return slider; }
    double GetValue() const { return slider.getValue(); }
    void SetValue (double value);         // as if the user had moved it
    void SetValueNoUpdate (double value); // silently
    void Reset (bool hasPath);

private:
    void sliderValueChanged (juce::Slider*) override;

    Comp_GCode& listing;
    juce::Slider slider;
};

// The loaded program, a row a line. Its selection is the selected line of the whole application. Message thread, but where a
// line says any thread.
class Comp_GCode : public juce::Component, public ViewListing, private juce::ListBoxModel, private juce::KeyListener
{
public:
    // Both outlive the listing.
    Comp_GCode (Comp_OpenGL& view, const GCode_Vertices& vertices);
    ~Comp_GCode() override;

    void paint (juce::Graphics& g) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent& event) override;

    void UpdateProgram (bool show); // another program, or the same one interpreted again
    void RefreshContent();
    void UpdateColours(); // and fonts

    // Selection; rows count from 0
    int GetRowCount() const;
    int GetSelectedRow() const { return listBox.getSelectedRow(); } // the first one, -1 for none
    void SelectRow (int row) override;
    static void SelectRowASync (int row); // any thread; of the application's listing
    void SelectRowNoSimUpdate (int row);  // the simulation stays where it is; -1 for none
    juce::ReadWriteLock& GetSelectionLock() override { return selectionLock; }
    int GetSelectedRowCount() const override { return int (selectionCopy.size()); }
    int GetSelectedRowAt (int n) const override;

    // The drawn point at the end of the selected line, or at the slider, as machine position; invalid when there is none.
    // Where a run really stands there, StateServices::GetWindowValues tells.
    const POSITION& GetSelectedPosition() const { return selectedPosition; }
    void SetSelectedPosition (const POSITION& displayed) override;
    void CopySelectedPosition (POSITION& out, bool& valid) const;

    void SelectNextLine();
    void SelectPreviousLine();
    void SelectNextPage();
    void SelectPreviousPage();
    void MoveSimulation (double delta);
    void ShowSimulation (double fraction); // of the path, where the slider stands
    Comp_Sim& GetSimulation() { return sim; }
    Comp_MDI& GetMDI() { return mdi.GetMDI(); }

    // Searches. The result is a row, -1 for none.
    int FindNextComment (bool wrap);
    int FindNextToolChange (bool wrap);
    int FindNextSpindle (bool wrap);
    int FindNext (bool wrap);
    const juce::String& GetFindText() const { return findText; }
    void SetFindText (const juce::String& text) { findText = text; }
    int FindToolChangeAfter (int row, bool wrap, int tool = -1) const; // to any tool when it isn't above 0
    int FindSpindleStop (int row, bool wrap) const;                    // or start
    int FindPreviousToolChange (int row) const;                        // a line number, from 1 on
    int FindPreviousSpindleStart (int row) const;                      // the same

    // Bookmarks stay while the same program is loaded again.
    void ToggleBookmark();
    void AddBookmarks (int first, int end);
    void ClearBookmarks();
    bool HasBookmarks() const { return ! bookmarks.isEmpty(); }
    bool CheckBookmarks() const;  // the operator is told when there are none
    int GetFirstBookmark() const; // 0 for none
    int GetLastBookmark() const;
    void SelectNextBookmark();
    void SelectPreviousBookmark();
    void SelectAllBookmarks();

private:
    int getNumRows() override { return GetRowCount(); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected) override;
    juce::String getTooltipForRow (int row) override; // the whole text of a line that doesn't fit
    void listBoxItemClicked (int row, const juce::MouseEvent& event) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent& event) override;
    void selectedRowsChanged (int lastRow) override;
    bool keyPressed (const juce::KeyPress& key, juce::Component* origin) override;
    using juce::Component::keyPressed;

    void UpdateFonts();
    void UpdateNumberColumn();
    std::wstring CodeAt (int row) const;
    void CentreRow (int row);
    void SelectAlone (int row);
    int SelectFound (int row);
    void ShowEndOfSelectedLine();
    void ShowMenu (juce::PopupMenu& menu, const juce::MouseEvent& event);
    template <typename Match>
    int FindForward (int start, bool wrap, Match match) const;
    template <typename Match>
    int FindBackward (int start, Match match) const;

    Comp_OpenGL& view;
    const GCode_Vertices& vertices;
    juce::String findText;
    bool showProgram = true;
    bool followSelection = true; // the simulation goes to the line that is selected
    POSITION selectedPosition = POSITION::Invalid();
    // Toolbars show hints of their own.
    class LineTips : public juce::TooltipWindow
    {
    public:
        explicit LineTips (juce::ListBox& lines) : lines (lines) {}
        juce::String getTipFor (juce::Component& c) override
        {
            return lines.isParentOf (&c) ? juce::TooltipWindow::getTipFor (c) : juce::String();
        }

    private:
        juce::ListBox& lines;
    };

    // The toolkit's list would keep held jog keys from the window.
    class Lines : public juce::ListBox
    {
    public:
        using juce::ListBox::ListBox;
        bool keyStateChanged (bool) override { return false; }
    };

    Lines listBox{"GCode"};
    LineTips tips{listBox};
    juce::Font numberFont, codeFont;
    float numberDigitWidth = 0, numberColumnWidth = 0, codeDigitWidth = 0;
    juce::SparseSet<int> bookmarks;
    std::wstring shownName;
    int shownLines = -1;
    Comp_Sim sim{*this};
    Comp_MDIPanel mdi;

    juce::ReadWriteLock selectionLock; // guards the copy, which the GL thread reads
    std::vector<int> selectionCopy;    // ascending
};

// The numbers of the library's own resources. The texts of its error codes have the codes' low 16
// bits.
#pragma once

constexpr int kObjectText = 32621;  // what the menu says of the object's type
constexpr int kLinkedText = 32622;
constexpr int kUnknownObjectText = 32623;
constexpr int kConvertText = 32624;
constexpr int kConvertTypeText = 32625;
constexpr int kAllFilesText = 32626;
constexpr int kNoDocumentText = 32627;  // what is wrong with a document of objects
constexpr int kOtherFileText = 32628;
constexpr int kDamagedText = 32629;
constexpr int kNoClassesText = 32630;
constexpr int kRowsReadOnlyText = 32631;  // why a row or value isn't taken
constexpr int kColumnReadOnlyText = 32632;
constexpr int kNoRowText = 32633;
constexpr int kRowIsEditedText = 32634;
constexpr int kRowChangedText = 32635;
constexpr int kRowGoneText = 32636;
constexpr int kNoValueText = 32637;
constexpr int kBadCharactersText = 32638;
constexpr int kNoDateText = 32639;
constexpr int kCutText = 32641;  // the menu of an object in a form
constexpr int kCopyText = 32642;
constexpr int kDeleteText = 32643;
constexpr int kFirstNavigatorTip = 32645;  // one for each button of the data navigator
constexpr int kFinishText = 32656;
constexpr int kDragCopySign = 32750;  // bitmaps for the corner of cursors
constexpr int kDragLinkSign = 32751;
constexpr int kNavigatorGlyphs = 32753;
constexpr int kNoJDBCConnectionText = 32762;
constexpr int kNoConnectionText = 32763;
constexpr int kNoQueryText = 32764;
constexpr int kNoJDBCTablesText = 32765;
constexpr int kNoTablesText = 32767;

// The controls of VODBCERROR
constexpr int kErrorText = 101;
constexpr int kIgnoreError = 102;

// The parts of the common dialogs.
#pragma once

constexpr int kFolders = 401;
constexpr int kParentFolder = 402;
constexpr int kHomeFolder = 403;
constexpr int kNewFolder = 404;
constexpr int kFiles = 405;
constexpr int kFileName = 406;
constexpr int kFileTypes = 407;
constexpr int kOpenReadOnly = 408;

constexpr int kBasicColors = 421;
constexpr int kCustomColors = 422;
constexpr int kHues = 423;
constexpr int kLightness = 424;
constexpr int kShownColor = 425;
constexpr int kRed = 426;
constexpr int kGreen = 427;
constexpr int kBlue = 428;
constexpr int kKeepColor = 429;

constexpr int kFindWhat = 441;
constexpr int kReplaceWith = 442;
constexpr int kWholeWord = 443;
constexpr int kMatchCase = 444;
constexpr int kDirection = 445;
constexpr int kSearchUp = 446;
constexpr int kSearchDown = 447;
constexpr int kReplace = 448;
constexpr int kReplaceAll = 449;

constexpr int kLoginReason = 451;
constexpr int kDatabaseFile = 452;
constexpr int kMovedFile = 453;
constexpr int kUserName = 454;
constexpr int kPassword = 455;

constexpr int kFontFaces = 461;
constexpr int kFontStyles = 462;
constexpr int kFontSizes = 463;
constexpr int kFontEffects = 464;
constexpr int kFontStrikeOut = 465;
constexpr int kFontUnderline = 466;
constexpr int kFontColor = 467;
constexpr int kFontSample = 468;
constexpr int kFontSampleFrame = 469;

constexpr int kPrinters = 481;
constexpr int kPrinterPlace = 482;
constexpr int kAllPages = 483;
constexpr int kSelectedPart = 484;
constexpr int kSomePages = 485;
constexpr int kFromPage = 486;
constexpr int kToPage = 487;
constexpr int kCopies = 488;
constexpr int kCollate = 489;

constexpr int kPagePreview = 501;
constexpr int kPapers = 502;
constexpr int kPortrait = 503;
constexpr int kLandscape = 504;
constexpr int kMarginGroup = 505;
constexpr int kLeftMargin = 506;
constexpr int kTopMargin = 507;
constexpr int kRightMargin = 508;
constexpr int kBottomMargin = 509;

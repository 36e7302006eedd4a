/** The names of preset shapes by their numbers in the older format. All others are drawn as rectangles. */
const KINDS = `1 rect,2 roundRect,3 ellipse,4 diamond,5 triangle,6 rtTriangle,7 parallelogram,8 trapezoid,9 hexagon,10 octagon,
11 plus,12 star5,13 rightArrow,14 rightArrow,15 homePlate,16 cube,17 wedgeRoundRectCallout,18 star16,19 arc,20 line,21 plaque,
22 can,23 donut,32 straightConnector1,33 bentConnector2,34 bentConnector3,35 bentConnector4,36 bentConnector5,
37 curvedConnector2,38 curvedConnector3,39 curvedConnector4,40 curvedConnector5,41 callout1,42 callout2,43 callout3,
44 accentCallout1,45 accentCallout2,46 accentCallout3,47 borderCallout1,48 borderCallout2,49 borderCallout3,
50 accentBorderCallout1,51 accentBorderCallout2,52 accentBorderCallout3,53 ribbon,54 ribbon2,55 chevron,56 pentagon,
57 noSmoking,58 star8,59 star16,60 star32,61 wedgeRectCallout,62 wedgeRoundRectCallout,63 wedgeEllipseCallout,64 wave,
65 foldedCorner,66 leftArrow,67 downArrow,68 upArrow,69 leftRightArrow,70 upDownArrow,71 irregularSeal1,72 irregularSeal2,
73 lightningBolt,74 heart,76 quadArrow,77 leftArrowCallout,78 rightArrowCallout,79 upArrowCallout,80 downArrowCallout,
81 leftRightArrowCallout,82 upDownArrowCallout,83 quadArrowCallout,84 bevel,85 leftBracket,86 rightBracket,87 leftBrace,
88 rightBrace,89 leftUpArrow,90 bentUpArrow,91 bentArrow,92 star24,93 stripedRightArrow,94 notchedRightArrow,95 blockArc,
96 smileyFace,97 verticalScroll,98 horizontalScroll,99 circularArrow,101 uturnArrow,102 curvedRightArrow,103 curvedLeftArrow,
104 curvedUpArrow,105 curvedDownArrow,106 cloudCallout,107 ellipseRibbon,108 ellipseRibbon2,109 flowChartProcess,
110 flowChartDecision,111 flowChartInputOutput,112 flowChartPredefinedProcess,113 flowChartInternalStorage,
114 flowChartDocument,115 flowChartMultidocument,116 flowChartTerminator,117 flowChartPreparation,118 flowChartManualInput,
119 flowChartManualOperation,120 flowChartConnector,121 flowChartPunchedCard,122 flowChartPunchedTape,
123 flowChartSummingJunction,124 flowChartOr,125 flowChartCollate,126 flowChartSort,127 flowChartExtract,128 flowChartMerge,
130 flowChartOnlineStorage,131 flowChartMagneticTape,132 flowChartMagneticDisk,133 flowChartMagneticDrum,
134 flowChartDisplay,135 flowChartDelay,176 flowChartAlternateProcess,177 flowChartOffpageConnector,183 sun,184 moon,
185 bracketPair,186 bracePair,187 star4,188 doubleWave,202 rect`;

const NAMES: ReadonlyMap<number, string> = new Map(
  KINDS.split(/,\s*/).map((entry) => {
    const [id, name = "rect"] = entry.split(" ");
    return [Number(id), name];
  }),
);

const FIRST_LETTERS = 136;
/** The shapes of WordArt texts, in the order of their numbers. */
const CURVES =
  "Plain Stop Triangle TriangleInverted Chevron ChevronInverted RingInside RingOutside ArchUp ArchDown Circle Button ArchUpPour ArchDownPour CirclePour ButtonPour CurveUp CurveDown CascadeUp CascadeDown Wave1 Wave2 DoubleWave1 Wave4 Inflate Deflate InflateBottom DeflateBottom InflateTop DeflateTop DeflateInflate DeflateInflateDeflate FadeRight FadeLeft FadeUp FadeDown SlantUp SlantDown CanUp CanDown".split(
    " ",
  );

export const curveOf = (kind: number) => `text${CURVES[kind - FIRST_LETTERS] ?? "Plain"}`;

export const PICTURE_FRAME = 75;
/** Whether a shape is a freeform, which has one of two numbers. */
export const isDrawnByHand = (kind: number) => kind === 0 || kind === 0xfff;

export const presetOf = (kind: number) => NAMES.get(kind) ?? "rect";
export const isLine = (kind: number) => kind === 20 || (kind >= 32 && kind <= 40);

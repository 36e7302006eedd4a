/** The shapes that are offered, by the names of their presets. Lines have names of the editor's own. */
import { defineMessages } from "../../ui-kit/index.ts";

const titles = defineMessages({
  lines: ["线条", "Lines"],
  rectangles: ["矩形", "Rectangles"],
  basic: ["基本形状", "Basic shapes"],
  arrows: ["箭头总汇", "Block arrows"],
  equation: ["公式形状", "Equation shapes"],
  flowchart: ["流程图", "Flowchart"],
  stars: ["星与旗帜", "Stars and banners"],
  callouts: ["标注", "Callouts"],
});

const lines = defineMessages({
  line: ["直线", "Line"],
  lineArrow: ["箭头", "Arrow"],
  lineArrowDouble: ["双箭头", "Double arrow"],
  lineBent: ["肘形连接符", "Elbow connector"],
  lineCurved: ["曲线连接符", "Curved connector"],
});

const rectangles = defineMessages({
  rect: ["矩形", "Rectangle"],
  roundRect: ["圆角矩形", "Rounded rectangle"],
  snip1Rect: ["剪去单角的矩形", "One corner snipped"],
  snip2SameRect: ["剪去同侧角的矩形", "Top corners snipped"],
  snip2DiagRect: ["剪去对角的矩形", "Diagonal corners snipped"],
  snipRoundRect: ["一圆角一剪角的矩形", "Snipped and rounded corner"],
  round1Rect: ["单圆角矩形", "One corner rounded"],
  round2SameRect: ["同侧圆角矩形", "Top corners rounded"],
  round2DiagRect: ["对角圆角矩形", "Diagonal corners rounded"],
});

const basic = defineMessages({
  ellipse: ["椭圆", "Oval"],
  triangle: ["等腰三角形", "Triangle"],
  rtTriangle: ["直角三角形", "Right triangle"],
  parallelogram: ["平行四边形", "Parallelogram"],
  trapezoid: ["梯形", "Trapezoid"],
  diamond: ["菱形", "Diamond"],
  pentagon: ["正五边形", "Pentagon"],
  hexagon: ["六边形", "Hexagon"],
  octagon: ["八边形", "Octagon"],
  pie: ["不完整圆", "Partial circle"],
  chord: ["弦形", "Chord"],
  teardrop: ["泪滴形", "Teardrop"],
  frame: ["图文框", "Frame"],
  halfFrame: ["半闭框", "Half frame"],
  corner: ["L形", "L-shape"],
  diagStripe: ["斜纹", "Diagonal stripe"],
  plus: ["十字形", "Cross"],
  plaque: ["缺角矩形", "Plaque"],
  can: ["圆柱体", "Cylinder"],
  cube: ["立方体", "Cube"],
  bevel: ["棱台", "Bevel"],
  donut: ["空心圆", "Ring"],
  noSmoking: ["禁止符", "Not allowed"],
  blockArc: ["空心弧", "Block arc"],
  foldedCorner: ["折角形", "Folded corner"],
  smileyFace: ["笑脸", "Smiley"],
  heart: ["心形", "Heart"],
  lightningBolt: ["闪电形", "Lightning"],
  sun: ["太阳形", "Sun"],
  moon: ["新月形", "Moon"],
  cloud: ["云形", "Cloud"],
  arc: ["弧形", "Arc"],
  bracketPair: ["双括号", "Brackets"],
  bracePair: ["双大括号", "Braces"],
  leftBrace: ["左大括号", "Left brace"],
  rightBrace: ["右大括号", "Right brace"],
});

const arrows = defineMessages({
  rightArrow: ["右箭头", "Right arrow"],
  leftArrow: ["左箭头", "Left arrow"],
  upArrow: ["上箭头", "Up arrow"],
  downArrow: ["下箭头", "Down arrow"],
  leftRightArrow: ["左右箭头", "Left-right arrow"],
  upDownArrow: ["上下箭头", "Up-down arrow"],
  quadArrow: ["十字箭头", "Quad arrow"],
  leftRightUpArrow: ["丁字箭头", "Three-way arrow"],
  bentArrow: ["圆角右箭头", "Bent arrow"],
  uturnArrow: ["手杖形箭头", "U-turn arrow"],
  leftUpArrow: ["直角双向箭头", "Left-up arrow"],
  bentUpArrow: ["直角上箭头", "Bent-up arrow"],
  curvedRightArrow: ["左弧形箭头", "Curved right arrow"],
  curvedLeftArrow: ["右弧形箭头", "Curved left arrow"],
  curvedUpArrow: ["下弧形箭头", "Curved up arrow"],
  curvedDownArrow: ["上弧形箭头", "Curved down arrow"],
  stripedRightArrow: ["虚尾箭头", "Striped arrow"],
  notchedRightArrow: ["燕尾形箭头", "Notched arrow"],
  homePlate: ["五边形箭头", "Pentagon arrow"],
  chevron: ["V形箭头", "Chevron"],
  rightArrowCallout: ["右箭头标注", "Right arrow callout"],
  downArrowCallout: ["下箭头标注", "Down arrow callout"],
  leftRightArrowCallout: ["左右箭头标注", "Left-right arrow callout"],
  circularArrow: ["环形箭头", "Circular arrow"],
});

const equation = defineMessages({
  mathPlus: ["加号", "Plus"],
  mathMinus: ["减号", "Minus"],
  mathMultiply: ["乘号", "Multiply"],
  mathDivide: ["除号", "Divide"],
  mathEqual: ["等号", "Equal"],
  mathNotEqual: ["不等号", "Not equal"],
});

const flowchart = defineMessages({
  flowChartProcess: ["过程", "Process"],
  flowChartAlternateProcess: ["可选过程", "Alternate process"],
  flowChartDecision: ["决策", "Decision"],
  flowChartInputOutput: ["数据", "Data"],
  flowChartPredefinedProcess: ["预定义过程", "Predefined process"],
  flowChartInternalStorage: ["内部贮存", "Internal storage"],
  flowChartDocument: ["文档", "Document"],
  flowChartMultidocument: ["多文档", "Documents"],
  flowChartTerminator: ["终止", "Terminator"],
  flowChartPreparation: ["准备", "Preparation"],
  flowChartManualInput: ["手动输入", "Manual input"],
  flowChartManualOperation: ["手动操作", "Manual operation"],
  flowChartConnector: ["接点", "Connector"],
  flowChartOffpageConnector: ["离页连接符", "Off-page connector"],
  flowChartPunchedCard: ["卡片", "Card"],
  flowChartSummingJunction: ["汇总连接", "Summing junction"],
  flowChartOr: ["或者", "Or"],
  flowChartCollate: ["对照", "Collate"],
  flowChartSort: ["排序", "Sort"],
  flowChartMerge: ["合并", "Merge"],
  flowChartOnlineStorage: ["存储数据", "Stored data"],
  flowChartDelay: ["延期", "Delay"],
  flowChartMagneticDisk: ["磁盘", "Disk"],
  flowChartDisplay: ["显示", "Display"],
});

const stars = defineMessages({
  irregularSeal1: ["爆炸形", "Explosion"],
  star4: ["四角星", "4-point star"],
  star5: ["五角星", "5-point star"],
  star6: ["六角星", "6-point star"],
  star8: ["八角星", "8-point star"],
  star12: ["十二角星", "12-point star"],
  ribbon2: ["上凸带形", "Ribbon up"],
  ribbon: ["前凸带形", "Ribbon down"],
  verticalScroll: ["竖卷形", "Vertical scroll"],
  horizontalScroll: ["横卷形", "Horizontal scroll"],
  wave: ["波形", "Wave"],
  doubleWave: ["双波形", "Double wave"],
});

const callouts = defineMessages({
  wedgeRectCallout: ["矩形标注", "Rectangular callout"],
  wedgeRoundRectCallout: ["圆角矩形标注", "Rounded callout"],
  wedgeEllipseCallout: ["椭圆形标注", "Oval callout"],
  cloudCallout: ["云形标注", "Thought bubble"],
  borderCallout1: ["线形标注", "Line callout"],
  borderCallout2: ["弯曲线形标注", "Bent line callout"],
});

export interface ShapeGroup {
  readonly title: () => string;
  readonly labels: Readonly<Record<string, () => string>>;
}

export const LINE_GROUP: ShapeGroup = { title: titles.lines, labels: lines };

export const PRESET_GROUPS: readonly ShapeGroup[] = [
  { title: titles.rectangles, labels: rectangles },
  { title: titles.basic, labels: basic },
  { title: titles.arrows, labels: arrows },
  { title: titles.equation, labels: equation },
  { title: titles.flowchart, labels: flowchart },
  { title: titles.stars, labels: stars },
  { title: titles.callouts, labels: callouts },
];

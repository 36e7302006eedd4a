import { type CodePointRanges, graphemes, inRanges, isWideChar } from "./characters.ts";
import type { StyleMetrics, TextMetrics, TextRunStyle } from "./metrics.ts";

/** How much wider bold characters are. Square ones keep their width. */
const BOLD_WIDENING = 1.04;
const AVERAGE_ADVANCE_EM = 0.52;

const ADVANCE_CLASSES = [
  { chars: "iIlj.,:;'!|", em: 0.28 },
  { chars: " ftr", em: 0.32 },
  { chars: "mwMW", em: 0.82 },
];
const ADVANCE_EM = new Map(ADVANCE_CLASSES.flatMap(({ chars, em }) => [...chars].map((c) => [c.charCodeAt(0), em])));

const SQUARE_SYMBOLS: CodePointRanges = [
  [0x203b, 0x203b], // reference mark
  [0x2103, 0x2103], // degrees Celsius
  [0x2109, 0x2109], // degrees Fahrenheit
  [0x2160, 0x217f], // Roman numerals
  [0x21d0, 0x21ff], // double and hollow arrows
  [0x231a, 0x231b], // watch, hourglass
  [0x23e9, 0x23fa], // player buttons, clocks
  [0x2460, 0x24ff], // enclosed alphanumerics
  [0x25a0, 0x27bf], // geometric shapes, miscellaneous symbols, dingbats
  [0x2b00, 0x2b59], // heavy arrows, squares, stars
  [0x1f000, 0x10ffff],
];

/** A joiner, the emoji variation selector, a regional indicator or a skin tone. */
const EMOJI_SEQUENCE_RE = /\u200d|\ufe0f|[\u{1f1e6}-\u{1f1ff}]|[\u{1f3fb}-\u{1f3ff}]/u;
const ZERO_WIDTH_RE = /[\p{Mn}\p{Me}\p{Cf}]/u;

function charAdvanceEm(codePoint: number): number {
  if (isWideChar(codePoint) || inRanges(codePoint, SQUARE_SYMBOLS)) return 1;
  return ADVANCE_EM.get(codePoint) ?? AVERAGE_ADVANCE_EM;
}

function clusterAdvanceEm(cluster: string): number {
  if (cluster.length > 1 && EMOJI_SEQUENCE_RE.test(cluster)) return 1;
  let em = 0;
  for (const char of cluster) {
    if (!ZERO_WIDTH_RE.test(char)) em += charAdvanceEm(char.codePointAt(0) ?? 0);
  }
  return em;
}

/** Estimates the sizes of text by the kinds of its characters, if there is no font file for it. */
export class HeuristicMetrics implements TextMetrics {
  metrics({ fontSizePx }: TextRunStyle): StyleMetrics {
    return { ascent: 0.8 * fontSizePx, descent: 0.2 * fontSizePx, lineHeight: 1.2 * fontSizePx };
  }

  measure(text: string, { fontSizePx, bold }: TextRunStyle): number {
    const em = graphemes(text).reduce((sum, cluster) => {
      const advance = clusterAdvanceEm(cluster);
      return sum + advance * (bold && advance < 1 ? BOLD_WIDENING : 1);
    }, 0);
    return em * fontSizePx;
  }
}

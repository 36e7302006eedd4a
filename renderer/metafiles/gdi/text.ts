import { getOrCreate, RADIANS_PER_DEGREE, sumOf } from "../../../shared/index.ts";
import { clipShape, combineClipShape } from "../clip.ts";
import { decorate, setFont, unicodeText } from "../fonts.ts";
import { mapPoints } from "../matrix.ts";
import { mapOutline, type Rect, rectangle, trace } from "../outline.ts";
import { drawClipped } from "../target.ts";
import { clipOf, type Device, logicalToCanvas, OPAQUE, type Pair, pageScale } from "./device.ts";
import { cssColor } from "./objects.ts";

interface SpacedText {
  readonly text: string;
  /** The distance to the next character for each UTF-16 unit, in logical units. */
  readonly advances?: readonly number[] | undefined;
}

export const ETO_OPAQUE = 0x2;
export const ETO_CLIPPED = 0x4;
const TA_UPDATECP = 1;
const [TA_RIGHT, TA_CENTER, TA_BOTTOM, TA_BASELINE] = [2, 6, 8, 24];
/**
 * The values of a typical font, relative to the font size. The font is often missing, and the values of its replacement
 * would move the text.
 */
const [ASCENT, DESCENT] = [0.905, 0.212];
/** Characters that are joined or combined with others, and so can't be placed one by one. */
const SHAPED_RE = /[\p{M}\u0590-\u0eff\ud800-\udfff\u{10000}-\u{10ffff}]/u;

const ENCODINGS: Readonly<Record<number, string>> = {
  77: "macintosh",
  128: "shift_jis",
  129: "euc-kr",
  134: "gbk",
  136: "big5",
  161: "windows-1253",
  162: "windows-1254",
  163: "windows-1258",
  177: "windows-1255",
  178: "windows-1256",
  186: "windows-1257",
  204: "windows-1251",
  222: "windows-874",
  238: "windows-1250",
};
const SYMBOL_CHARSET = 2;
const decoders = new Map<number, TextDecoder>();

/** Text in a font's character set, whose advances are given for each byte. */
export function decodeText(bytes: Uint8Array, charset: number, byteAdvances?: readonly number[]): SpacedText {
  const decoder = getOrCreate(decoders, charset, () => new TextDecoder(ENCODINGS[charset] ?? "windows-1252"));
  const advances: number[] = [];
  let [text, pending] = ["", 0];
  for (const [at, byte] of bytes.entries()) {
    if (byte === 0) break;
    pending += byteAdvances?.[at] ?? 0;
    text +=
      charset === SYMBOL_CHARSET
        ? String.fromCharCode(byte)
        : decoder.decode(bytes.subarray(at, at + 1), { stream: true });
    while (advances.length < text.length) {
      advances.push(pending);
      pending = 0;
    }
  }
  decoder.decode();
  return { text, advances: byteAdvances && advances };
}

/** Draws a text. Depending on the options, `box` is filled, or the text is clipped to it. */
export function drawText(device: Device, at: Pair, spaced: SpacedText, options = 0, box?: Rect): void {
  const { target, state } = device;
  const { font, textAlign } = state;
  const matrix = logicalToCanvas(device);
  const [a, b, c, d] = matrix;
  const [unitX, unitY] = [Math.hypot(a, b), Math.hypot(c, d)];
  const size = unitY * (font.height < 0 ? -font.height : font.height / (ASCENT + DESCENT));
  const text = unicodeText(target, font, spaced.text);
  const advances = spaced.advances?.slice(0, text.length).map((advance) => advance * unitX);
  const origin = textAlign & TA_UPDATECP ? state.position : at;
  const [x = 0, y = 0] = mapPoints(matrix, origin);
  const isClipped = box && options & ETO_CLIPPED && box.w > 0 && box.h > 0;
  const clip = clipOf(device);

  drawClipped(
    target,
    isClipped ? combineClipShape(clip, clipShape(matrix, rectangle(box)), "intersect") : clip,
    (ctx) => {
      ctx.fillStyle = cssColor(state.bkColor);
      if (box && options & ETO_OPAQUE) {
        trace(ctx, mapOutline(matrix, rectangle(box)));
        ctx.fill();
      }
      if (text === "" || !(size > 0)) return;
      setFont(target, font, size);
      const width = advances ? sumOf(advances) : ctx.measureText(text).width;
      const left = (textAlign & TA_CENTER) === TA_CENTER ? -width / 2 : textAlign & TA_RIGHT ? -width : 0;
      const baseline =
        (textAlign & TA_BASELINE) === TA_BASELINE ? 0 : (textAlign & TA_BOTTOM ? -DESCENT : ASCENT) * size;
      ctx.translate(x, y);
      ctx.rotate(textAngle(device));
      if (state.bkMode === OPAQUE) ctx.fillRect(left, baseline - ASCENT * size, width, (ASCENT + DESCENT) * size);
      ctx.fillStyle = cssColor(state.textColor);
      if (advances && !SHAPED_RE.test(text)) {
        let pen = left;
        for (const [index, advance] of advances.entries()) {
          ctx.fillText(text.charAt(index), pen, baseline);
          pen += advance;
        }
      } else {
        ctx.fillText(text, left, baseline);
      }
      decorate(target, font, size, left, baseline, width);
      if (textAlign & TA_UPDATECP) state.position = [origin[0] + (2 * left + width) / unitX, origin[1]];
    },
  );
}

/**
 * The angle of a text, clockwise. Text is rotated with the world transform, but not mirrored by axes that point the
 * other way.
 */
function textAngle(device: Device): number {
  const { worldTransform, font } = device.state;
  const [scaleX, scaleY] = pageScale(device);
  const turn = Math.atan2(worldTransform[1], worldTransform[0]);
  return Math.sign(scaleX * scaleY) * turn - (font.escapement / 10) * RADIANS_PER_DEGREE;
}

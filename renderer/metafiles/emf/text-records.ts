import { readIfComplete } from "../../../shared/index.ts";
import { fromGlyphIndices } from "../fonts.ts";
import type { Device } from "../gdi/device.ts";
import { decodeText, drawText } from "../gdi/text.ts";
import type { Step, Steps } from "../reader.ts";
import { EMR } from "./record-types.ts";
import { readBox, readPair } from "./state-records.ts";

const ETO_GLYPH_INDEX = 0x10;
const ETO_NO_RECT = 0x100;
const ETO_SMALL_CHARS = 0x200;
const ETO_PDY = 0x2000;

function extTextOut(isWide: boolean): Step<Device> {
  return (device, data) => {
    const at = readPair(data.skip(28));
    const [count = 0, textOffset = 0, options = 0] = data.list("u32", 3);
    const box = options & ETO_NO_RECT ? undefined : readBox(data);
    const advances = readIfComplete(() => {
      const [offset, stride] = [data.u32(), options & ETO_PDY ? 2 : 1];
      return offset
        ? data
            .at(offset)
            .list("i32", stride * count)
            .filter((_, index) => index % stride === 0)
        : undefined;
    });
    const written = data.at(textOffset, (isWide ? 2 : 1) * count);
    if (!isWide)
      return drawText(device, at, decodeText(written.bytes, device.state.font.charset, advances), options, box);
    const text = written.utf16(count);
    return drawText(
      device,
      at,
      { text: options & ETO_GLYPH_INDEX ? fromGlyphIndices(text) : text, advances },
      options,
      box,
    );
  };
}

export const TEXT_STEPS: Steps<Device> = {
  [EMR.EXTTEXTOUTA]: extTextOut(false),
  [EMR.EXTTEXTOUTW]: extTextOut(true),
  [EMR.SMALLTEXTOUT](device, data) {
    const at = readPair(data);
    const [count = 0, options = 0] = data.list("u32", 5);
    const box = options & ETO_NO_RECT ? undefined : readBox(data);
    const text = options & ETO_SMALL_CHARS ? decodeText(data.take(count), 0).text : data.utf16(count);
    drawText(device, at, { text }, options, box);
  },
};

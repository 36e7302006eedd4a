/** The properties of ActiveX controls, in the records that such controls load. */
interface ControlProperties {
  readonly caption?: string;
  /** The width in pixels. */
  readonly width?: number;
  readonly height?: number;
}

/** The number of units in a pixel. A unit is a hundredth of a millimetre. */
const UNITS_PER_PIXEL = 26;
const VERSION = [0, 2] as const;
const IS_ONE_BYTE = 0x8000_0000;
const MORPH_BITS = [27, 72, 128, 44] as const;
const FONT = "Calibri";
/** The font height in twentieths of a point. */
const FONT_HEIGHT = 220;

const word = (value: number) => [value & 0xff, (value >>> 8) & 0xff];
const long = (value: number) => [...word(value), ...word(value >>> 16)];
const padded = (bytes: readonly number[]) => [...bytes, ...new Uint8Array(-bytes.length & 3)];

/** Uses one byte for each character if possible. */
function stored(text: string): { readonly count: number; readonly bytes: readonly number[] } {
  const units = Array.from({ length: text.length }, (_, at) => text.charCodeAt(at));
  if (units.every((unit) => unit < 0x100)) return { count: (units.length | IS_ONE_BYTE) >>> 0, bytes: units };
  return { count: units.length * 2, bytes: units.flatMap(word) };
}

const sized = (content: readonly number[]) => [...VERSION, ...word(content.length), ...content];

/** The font: its name and its height. */
function textProperties(): number[] {
  const name = stored(FONT);
  return sized([...long(0x05), ...long(name.count), ...long(FONT_HEIGHT), ...padded(name.bytes)]);
}

const sizeOf = ({ width = 0, height = 0 }: ControlProperties) => [
  ...long(width * UNITS_PER_PIXEL),
  ...long(height * UNITS_PER_PIXEL),
];

function captionControl(properties: ControlProperties): Uint8Array {
  const caption = properties.caption ? stored(properties.caption) : undefined;
  const content = [
    ...long(caption ? 0x28 : 0x20),
    ...(caption ? long(caption.count) : []),
    ...(caption ? padded(caption.bytes) : []),
    ...sizeOf(properties),
  ];
  return Uint8Array.from([...sized(content), ...textProperties()]);
}

/** Buttons. */
export const buildCaptionControlProps = (properties: ControlProperties) =>
  captionControl({ width: 72, height: 24, ...properties });

/** Labels. */
export const buildLabelControlProps = (properties: ControlProperties) =>
  captionControl({ width: 80, height: 18, ...properties });

/** Check boxes, option buttons, toggles, and boxes for text and lists. */
export function buildMorphDataControlProps(properties: ControlProperties): Uint8Array {
  const caption = properties.caption ? stored(properties.caption) : undefined;
  const content = [
    ...long((0x8000_0101 | (caption ? 0x80_0000 : 0)) >>> 0),
    ...long(0),
    ...MORPH_BITS,
    ...(caption ? long(caption.count) : []),
    ...sizeOf({ width: 72, height: 24, ...properties }),
    ...(caption ? padded(caption.bytes) : []),
  ];
  return Uint8Array.from([...sized(content), ...textProperties()]);
}

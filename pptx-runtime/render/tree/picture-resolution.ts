/** How many pixels of a picture make an inch, which the picture itself may say. */

const DEFAULT_DPI = 96;
const CM_PER_INCH = 2.54;
/** Far enough to pass a colour profile, in whole groups of the Base64 text. */
const SEARCHED_CHARS = 4 * 8192;
const [PNG_START, JPEG_START] = [0x89504e47, 0xffd8];
const [PHYSICAL_SIZE, IMAGE_DATA] = [0x70485973, 0x49444154];

export function pictureDpi(dataUrl: string | undefined): number {
  const comma = dataUrl?.indexOf(";base64,") ?? -1;
  if (!dataUrl || comma < 0) return DEFAULT_DPI;
  const start = comma + ";base64,".length;
  const bytes = Uint8Array.from(atob(dataUrl.slice(start, start + SEARCHED_CHARS)), (char) => char.charCodeAt(0));
  const view = new DataView(bytes.buffer);
  if (bytes.length < 20) return DEFAULT_DPI;
  const stated = view.getUint32(0) === PNG_START ? pngDpi(view) : jpegDpi(view);
  return stated && stated >= 1 ? stated : DEFAULT_DPI;
}

function pngDpi(view: DataView): number | undefined {
  for (let at = 8; at + 17 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const type = view.getUint32(at + 4);
    if (type === IMAGE_DATA) return undefined;
    if (type === PHYSICAL_SIZE) return view.getUint8(at + 16) === 1 ? perCm(view.getUint32(at + 8) / 100) : undefined;
  }
  return undefined;
}

/** A JFIF header comes first where there is one. */
function jpegDpi(view: DataView): number | undefined {
  if (view.getUint16(0) !== JPEG_START || view.getUint32(6) !== 0x4a464946) return undefined;
  const [unit, density] = [view.getUint8(13), view.getUint16(14)];
  if (unit === 1) return density;
  return unit === 2 ? perCm(density) : undefined;
}

function perCm(density: number): number {
  return Math.round(density * CM_PER_INCH);
}

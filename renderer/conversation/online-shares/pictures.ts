/** Renders the codes of a share as PNG files. Each step stops when its signal is aborted. */
import { deferred } from "../../../shared/index.ts";
import { QR_MARGIN, QR_SIDE } from "./qr-svg.ts";
import { t } from "./texts.ts";

const PNG_SIGNATURE = "\x89PNG\r\n\x1a\n";

const cancellation = () => new DOMException(t.cancelled(), "AbortError");

function stopIfAborted(signal: AbortSignal): void {
  if (signal.aborted) throw cancellation();
}

async function loadSvgImage(svg: string, signal: AbortSignal): Promise<HTMLImageElement> {
  stopIfAborted(signal);
  const outcome = deferred<HTMLImageElement>();
  const abort = () => outcome.reject(cancellation());
  const image = new Image();
  image.onload = () => outcome.resolve(image);
  image.onerror = () => outcome.reject(new Error(t.notLoaded()));
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
  signal.addEventListener("abort", abort);
  return outcome.promise.finally(() => signal.removeEventListener("abort", abort));
}

async function drawPng(
  { width, height }: { readonly width: number; readonly height: number },
  signal: AbortSignal,
  draw: (context: OffscreenCanvasRenderingContext2D) => void,
): Promise<Blob> {
  stopIfAborted(signal);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error(t.noCanvas());
  draw(context);
  const png = await canvas.convertToBlob().catch((cause) => Promise.reject(new Error(t.notEncoded(), { cause })));
  stopIfAborted(signal);
  return png;
}

/**
 * Renders a code as PNG. Its margin is painted white again, because scanners need it free of the picture in the code's
 * middle.
 */
export async function rasterizeQrSvg(svg: string, signal: AbortSignal): Promise<Blob> {
  const image = await loadSvgImage(svg, signal);
  return drawPng({ width: QR_SIDE, height: QR_SIDE }, signal, (context) => {
    context.drawImage(image, 0, 0, QR_SIDE, QR_SIDE);
    context.strokeStyle = "#fff";
    context.lineWidth = 2 * QR_MARGIN;
    context.strokeRect(0, 0, QR_SIDE, QR_SIDE);
  });
}

function decodeBase64(code: string): string {
  const base64 = /^(?:data:image\/png;base64,)?([A-Za-z0-9+/]+={0,2})$/.exec(code)?.[1];
  try {
    if (base64) return atob(base64);
  } catch {
    // The text has a length that Base64 can't have.
  }
  throw new Error(t.badCode());
}

/** Decodes the code for a mini program. If it isn't a PNG it is converted, and `preview` holds the original. */
export async function decodeMiniProgramCode(code: string, signal: AbortSignal): Promise<{ png: Blob; preview?: Blob }> {
  stopIfAborted(signal);
  const binary = decodeBase64(code);
  const bytes = Uint8Array.from(binary, (character) => character.charCodeAt(0));
  if (binary.startsWith(PNG_SIGNATURE)) return { png: new Blob([bytes], { type: "image/png" }) };
  const preview = new Blob([bytes]);
  const image = await createImageBitmap(preview);
  try {
    return { png: await drawPng(image, signal, (context) => context.drawImage(image, 0, 0)), preview };
  } finally {
    image.close();
  }
}

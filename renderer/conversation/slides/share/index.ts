/** The pieces of a presentation's share card: its file, its codes, and copying or saving them. */
export { decodeMiniProgramCode, loadSvgImage, rasterizeQrSvg } from "./pictures.ts";
export { copyPngImage, savePngImage } from "./png-transfer.ts";
export { buildShareQrSvg } from "./qr-svg.ts";
export { ShareFileCard } from "./share-file-card.tsx";

/** The canvas for all pictures. Getting the memory for another one takes longer than encoding. */
const canvas = new OffscreenCanvas(1, 1);
const context = canvas.getContext("2d", { willReadFrequently: true });
let last = Promise.resolve();

function encode(picture: ImageBitmap): Promise<Blob> {
  const { width, height } = picture;
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  if (context) context.globalCompositeOperation = "copy";
  context?.drawImage(picture, 0, 0);
  picture.close();
  return canvas.convertToBlob({ type: "image/png" });
}

self.onmessage = ({ data }: MessageEvent<ImageBitmap>) => {
  last = last
    .then(() => encode(data))
    .then(
      (png) => self.postMessage(png),
      // Nobody would notice a failure inside this promise.
      () => self.postMessage(null),
    );
};

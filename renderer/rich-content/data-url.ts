export async function dataUrlOf(blob: Blob): Promise<string> {
  const characters = Array.from(new Uint8Array(await blob.arrayBuffer()), (byte) => String.fromCharCode(byte));
  return `data:${blob.type || "application/octet-stream"};base64,${btoa(characters.join(""))}`;
}

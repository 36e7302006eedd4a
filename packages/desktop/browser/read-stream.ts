/** Reads a blob or a PDF out of the browser. */
import type { Channel } from "./connection.ts";

/** The size of a piece, which lets messages of other pages pass in between. */
const PIECE_BYTES = 2 ** 19;

export async function readStream(channel: Channel, handle: string): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Buffer[] = [];
  try {
    for (;;) {
      const { data, base64Encoded, eof } = await channel.send("IO.read", { handle, size: PIECE_BYTES });
      pieces.push(Buffer.from(data, base64Encoded ? "base64" : "utf8"));
      if (eof) return Buffer.concat(pieces);
    }
  } finally {
    channel.post("IO.close", { handle });
  }
}

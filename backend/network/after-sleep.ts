/**
 * Detects connections that were lost while the computer was asleep. Node would wait for an answer for another five
 * minutes.
 */

const TICK_MS = 5000;
/** The minimum interval between two ticks of a timer that means that the computer was asleep. */
const SLEPT_MS = 60_000;
/** How long a connection may be silent after sleep before it counts as lost. */
const GRACE_MS = 20_000;

/** Makes a request that fails with "terminated" if there is no answer after the computer has woken up. */
export async function failingAfterSleep(
  signal: AbortSignal,
  request: (signal: AbortSignal) => Promise<Response>,
): Promise<Response> {
  const lost = new AbortController();
  let lastTick = Date.now();
  let deadline = Number.POSITIVE_INFINITY;
  const timer = setInterval(() => {
    const now = Date.now();
    if (now - lastTick > SLEPT_MS) deadline = now + GRACE_MS;
    lastTick = now;
    if (now >= deadline) lost.abort(new Error("terminated"));
  }, TICK_MS).unref();
  const stopWatching = () => clearInterval(timer);
  try {
    const response = await request(AbortSignal.any([signal, lost.signal]));
    const { body, status, statusText, headers } = response;
    if (!body) {
      stopWatching();
      return response;
    }
    const heard = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, stream) {
        deadline = Number.POSITIVE_INFINITY;
        stream.enqueue(piece);
      },
    });
    // The listener is removed however the stream ends, since readers may stop after the last message.
    void body.pipeTo(heard.writable).then(stopWatching, stopWatching);
    return new Response(heard.readable, { status, statusText, headers });
  } catch (error) {
    stopWatching();
    throw error;
  }
}

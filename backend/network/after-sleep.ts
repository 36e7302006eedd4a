/** While the computer sleeps, connections die without a word, and Node would wait five more minutes for an answer. */

const TICK_MS = 5000;
/** Ticks so far apart that the computer must have slept. */
const SLEPT_MS = 60_000;
/** Whoever is still there says something within this time. */
const GRACE_MS = 20_000;

/** Makes a request that fails with "terminated" when nothing comes of it once the computer has woken. */
export async function givingUpAfterSleep(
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
    if (lost.signal.aborted || signal.aborted) clearInterval(timer);
  }, TICK_MS).unref();
  try {
    const response = await request(AbortSignal.any([signal, lost.signal]));
    const heard = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, stream) {
        deadline = Number.POSITIVE_INFINITY;
        stream.enqueue(piece);
      },
      flush: () => clearInterval(timer),
    });
    if (!response.body) clearInterval(timer);
    const { status, statusText, headers } = response;
    return new Response(response.body?.pipeThrough(heard) ?? null, { status, statusText, headers });
  } catch (error) {
    clearInterval(timer);
    throw error;
  }
}

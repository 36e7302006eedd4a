/** A shared observer that reports whether elements are visible. */
import { getOrCreate } from "../../../shared/index.ts";

interface Subscriber {
  readonly callback: (isVisible: boolean) => void;
  last?: boolean;
}

interface Watched {
  /** Unknown until the first report. */
  intersects?: boolean;
  readonly observedAt: number;
  readonly subscribers: Set<Subscriber>;
}

const watched = new Map<Element, Watched>();
let observer: IntersectionObserver | undefined;

function notify({ intersects, subscribers }: Watched): void {
  for (const subscriber of subscribers) {
    if (intersects === undefined || intersects === subscriber.last) continue;
    subscriber.last = intersects;
    subscriber.callback(intersects);
  }
}

function hear(reports: IntersectionObserverEntry[], from: IntersectionObserver): void {
  for (const { target, time, isIntersecting } of reports) {
    const record = watched.get(target);
    // Reports of an earlier observation may still arrive after it has ended, and don't count for this one.
    if (from !== observer || !record || time < record.observedAt) continue;
    record.intersects = isIntersecting;
    notify(record);
  }
}

/** The callback hears of each change, the first state included. Returns how to stop. */
export function watchVisibility(element: Element, callback: Subscriber["callback"]): () => void {
  if (typeof IntersectionObserver === "undefined") {
    callback(true);
    return () => {};
  }
  const record = getOrCreate(
    watched,
    element,
    (): Watched => ({ observedAt: performance.now(), subscribers: new Set() }),
  );
  const subscriber = { callback };
  record.subscribers.add(subscriber);
  observer ??= new IntersectionObserver(hear);
  observer.observe(element);
  notify(record);
  return () => {
    if (!record.subscribers.delete(subscriber) || record.subscribers.size > 0) return;
    watched.delete(element);
    observer?.unobserve(element);
    if (watched.size > 0) return;
    observer?.disconnect();
    observer = undefined;
  };
}

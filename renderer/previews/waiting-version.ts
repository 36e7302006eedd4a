import { useCallback, useState } from "react";

interface Newest<Value> {
  readonly value: Value;
  /** Changes whenever the content looks different. */
  readonly version: string;
  /** Changes whenever the person asks for the newest version. */
  readonly request?: number;
}

/**
 * Decides which version of a page is shown if agents change it while the person is filling it in. A newer version would
 * remove their input, so it is only shown when they ask for it. This also applies if they have finished meanwhile,
 * since they may have begun again.
 */
export function useWaitingVersion<Value>(newest: Newest<Value>) {
  const [shown, setShown] = useState(newest);
  const [isHalfFilled, setHalfFilled] = useState(false);
  const [isWaiting, setWaiting] = useState(false);
  const showNewest = useCallback(() => {
    setHalfFilled(false);
    setWaiting(false);
  }, []);
  const isNewer = newest.version !== shown.version;
  if (newest.request !== shown.request) {
    setShown(newest);
    showNewest();
  } else if (isNewer && !isWaiting) {
    if (isHalfFilled) setWaiting(true);
    else setShown(newest);
  } else if (isWaiting && !isNewer) setWaiting(false);
  return { value: isNewer ? shown.value : newest.value, isWaiting, showNewest, setHalfFilled };
}

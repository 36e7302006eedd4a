import { type ComponentType, useLayoutEffect, useState } from "react";

/**
 * A component whose code comes when it is first shown, or is on its way already. Not React's `lazy`: that keeps the
 * placeholder for 0.3 seconds, however soon there is something to show. A failed load reaches the error boundary.
 */
export function later<Props extends object>(
  source: Promise<ComponentType<Props>> | (() => Promise<ComponentType<Props>>),
  Placeholder?: ComponentType<Props>,
): ComponentType<Props> {
  let arrived: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;
  const load = () => {
    loading ??= (typeof source === "function" ? source() : source).then((component) => {
      arrived = component;
    });
    return loading;
  };
  if (typeof source !== "function") load().catch(() => {});

  return function Later(props: Props) {
    const [Shown, show] = useState(() => arrived);
    useLayoutEffect(() => {
      if (Shown) return;
      load().then(
        () => show(() => arrived),
        (error) => {
          // The next one to be shown tries again.
          loading = undefined;
          show(() => {
            throw error;
          });
        },
      );
    }, [Shown]);
    if (Shown) return <Shown {...props} />;
    return Placeholder && <Placeholder {...props} />;
  };
}

import { type ComponentType, useLayoutEffect, useState } from "react";

/**
 * Creates a component whose code is loaded when it is first shown, or is already being loaded. React's `lazy` would
 * show the placeholder for at least 0.3 seconds. If loading fails, the error boundary gets the error.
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
          // The code is loaded again when the component is shown the next time.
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

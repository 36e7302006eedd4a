import { useEffect, useState } from "react";
import { askSlide } from "./slide-places.ts";
import { useEditor } from "./store.ts";

/**
 * What `ask` answers for the current slide, such as its notes or comments. It is asked again after every change of the
 * document. Undefined until this slide's first answer. `ask` must be a function of the module, not one made while
 * rendering.
 */
export function useSlideQuery<Value>(ask: (slideIndex: number) => Promise<Value>): Value | undefined {
  const slideId = useEditor((state) => state.slides[state.current]?.slideId);
  const slideKey = useEditor((state) => `${state.documentKey}/${state.slides[state.current]?.slideId}`);
  const revision = useEditor((state) => state.revision);
  const [answer, setAnswer] = useState<{ slideKey: string; value: Value }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision is the reason to ask again
  useEffect(() => {
    let isWanted = true;
    // The request fails if the slide has just been deleted. Its successor is asked about next.
    askSlide(slideId, ask).then(
      (value) => isWanted && value !== undefined && setAnswer({ slideKey, value }),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [ask, slideId, slideKey, revision]);
  return answer?.slideKey === slideKey ? answer.value : undefined;
}

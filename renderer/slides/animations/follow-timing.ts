import { ended } from "../../../shared/index.ts";
import { api, type EditorState, editor } from "../editor/index.ts";
import { paneEntry } from "./commands.ts";

const slideKey = ({ documentKey, current, slides }: EditorState) =>
  `${documentKey}/${current}/${slides[current]?.slideId}`;

/** Keeps the current slide's transition and animations in the editor's state, for the life of the page. */
export function followTiming(): void {
  let asked = 0;
  async function ask(slideIndex: number) {
    const turn = ++asked;
    const [transition, animations] = await Promise.all([api.getTransition(slideIndex), api.getAnimations(slideIndex)]);
    if (turn === asked) editor.setState({ transition, animations });
  }
  editor.subscribe((state, previous) => {
    const isAnotherSlide = slideKey(state) !== slideKey(previous);
    if (isAnotherSlide) paneEntry.setState({ index: null });
    // The request fails if the slide has just been deleted. Its successor is asked about next.
    if (isAnotherSlide || state.revision !== previous.revision) void ended(ask(state.current));
  });
}

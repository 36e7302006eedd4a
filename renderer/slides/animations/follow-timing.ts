import { ended } from "../../../shared/index.ts";
import { api, askSlide, currentSlide, type EditorState, editor } from "../editor/index.ts";
import { paneEntry } from "./commands.ts";

const slideKey = ({ documentKey, current, slides }: EditorState) =>
  `${documentKey}/${current}/${slides[current]?.slideId}`;

/** Keeps the current slide's transition and animations in the editor's state, for the life of the page. */
export function followTiming(): void {
  let asked = 0;
  async function ask(slideId: string | undefined) {
    const turn = ++asked;
    const timing = await askSlide(slideId, (slideIndex) =>
      Promise.all([api.getTransition(slideIndex), api.getAnimations(slideIndex)]),
    );
    if (timing && turn === asked) editor.setState({ transition: timing[0], animations: timing[1] });
  }
  editor.subscribe((state, previous) => {
    const isAnotherSlide = slideKey(state) !== slideKey(previous);
    if (isAnotherSlide) paneEntry.setState({ index: null });
    // The request fails if the slide has just been deleted. Its successor is asked about next.
    if (isAnotherSlide || state.revision !== previous.revision) void ended(ask(currentSlide(state)?.slideId));
  });
}

/** Links on the text that is being edited, or on one whole element. */
import type { LinkTarget } from "../../../pptx-runtime/contract/index.ts";
import { keysAwaiting, showDialog } from "../../ui-kit/index.ts";
import {
  api,
  askSlide,
  canEditSlide,
  currentSlide,
  type EditorCommand,
  type EditorState,
  editSlide,
  reportFailure,
  setStatus,
} from "../editor/index.ts";
import { typing } from "../text/index.ts";
import { LinkDialog } from "./link-dialog.tsx";
import { t } from "./texts.ts";

interface Linkable {
  readonly initial: LinkTarget | null;
  /** Sets or removes the link. Returns whether that has worked. */
  set(target: LinkTarget | null): Promise<boolean>;
}

async function linkableIn(state: EditorState): Promise<Linkable> {
  const [sourceId = ""] = state.selectedIds;
  const { open, summary } = typing.getState();
  if (open) return { initial: summary?.link ?? null, set: async (link) => open.setLink(link) };
  return {
    initial: (await askSlide(currentSlide(state)?.slideId, (slideIndex) => api.getLink(slideIndex, sourceId))) ?? null,
    set: async (target) =>
      (await editSlide((slideIndex) => api.setLink({ slideIndex, sourceId, target }), state)) !== null,
  };
}

export const editLink: EditorCommand = {
  id: "link.edit",
  label: t.link,
  icon: "link",
  keys: ["Mod+K"],
  enabled: (state) =>
    canEditSlide(state) && state.selectedIds.length === 1 && (!state.enteredGroupId || state.editing !== null),
  whyUnavailable: t.selectOne,
  async run(state) {
    const { initial, set } = await keysAwaiting(linkableIn(state));
    async function apply(target: LinkTarget | null): Promise<void> {
      if (await set(target)) setStatus(target ? t.appStatusLinkSet() : t.appStatusLinkRemoved());
      else reportFailure(t.notSet());
    }
    await showDialog((close) => (
      <LinkDialog
        initial={initial}
        close={close}
        apply={(target) => {
          close();
          apply(target).catch(reportFailure);
        }}
      />
    ));
  },
};

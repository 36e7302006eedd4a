import { api, editor } from "../editor/index.ts";

/** Ignores a failed request, since the next change asks again. */
const ignore = () => {};

/** Keeps the store's sections and layouts up with the document, for the life of the page. */
export function followStructure(): void {
  editor.subscribe((state, previous) => {
    if (state.documentKey === 0) return;
    // The store gets a new record of the size whenever the whole deck is replaced.
    const isNewDeck = state.size !== previous.size;
    if (isNewDeck) api.getLayouts().then((answer) => editor.setState({ layouts: answer?.layouts ?? [] }), ignore);
    if (isNewDeck || state.revision !== previous.revision) refreshSections().catch(ignore);
  });
}

async function refreshSections(): Promise<void> {
  const sections = await api.getSections();
  if (JSON.stringify(sections) !== JSON.stringify(editor.getState().sections)) editor.setState({ sections });
}

/** Entering and leaving the master view. While it is open, the document takes no other edit and can't be saved. */
import { AsyncMutex } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import {
  api,
  currentSlide,
  type EditorState,
  editDeck,
  editor,
  NOTHING_SELECTED,
  RENDER_FIT_WIDTH_PX,
  reportFailure,
  settle,
} from "../editor/index.ts";

const t = defineMessages({ noMasters: ["此演示文稿没有母版。", "This presentation has no slide master."] });

export const MASTER_TAB_ID = "master";

/**
 * Lets each entering and leaving wait for the one before. Entering takes a lease on the document, and so must never
 * overtake a close.
 */
const turns = new AsyncMutex();

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  return turns.run(() => settle().then(work));
}

type Items = NonNullable<EditorState["master"]>["items"];

async function enter(place: (items: Items) => number): Promise<boolean> {
  const items = (await api.masterEnter(RENDER_FIT_WIDTH_PX))?.items ?? [];
  const index = place(items);
  const part = items[index];
  if (part) await api.masterOpen(part.partPath);
  editor.setState({ master: part ? { items, index } : null, ...NOTHING_SELECTED, tool: { kind: "select" } });
  return part !== undefined;
}

/** The master to open first, which is that of the current slide. */
function masterInUse(items: Items): number {
  const state = editor.getState();
  const layoutPath = currentSlide(state)?.layoutPath;
  const masterPath = state.layouts.find(({ path }) => path === layoutPath)?.masterPath;
  return Math.max(
    items.findIndex(({ partPath }) => partPath === masterPath),
    0,
  );
}

export function enterMasterView(): Promise<void> {
  return inTurn(async () => {
    if (await enter(masterInUse)) editor.setState({ ribbonTab: MASTER_TAB_ID, inStrip: false, pane: null });
    else reportFailure(t.noMasters());
  });
}

export function closeMasterView(): Promise<void> {
  return inTurn(async () => {
    await editDeck(() => api.masterClose());
    editor.setState({ master: null, ...NOTHING_SELECTED, ribbonTab: "home" });
  });
}

export function openMasterPart(index: number): Promise<void> {
  return inTurn(async () => {
    const { master } = editor.getState();
    const item = master?.items[index];
    if (!master || !item || index === master.index) return;
    const slide = await api.masterOpen(item.partPath);
    if (slide)
      editor.setState({ master: { items: master.items.with(index, { ...item, slide }), index }, ...NOTHING_SELECTED });
  });
}

/**
 * Does what the master view forbids, such as saving and undoing. The view stays on the screen, but releases the
 * document meanwhile.
 */
export function outsideMasterView<Result>(work: () => Promise<Result>): Promise<Result> {
  if (!editor.getState().master) return work();
  return inTurn(async () => {
    const { master, documentKey } = editor.getState();
    if (!master) return work();
    await api.masterClose();
    try {
      return await work();
    } finally {
      if (editor.getState().documentKey === documentKey) await enter(() => master.index);
    }
  });
}

/**
 * Draws all masters and layouts again after each edit, since a layout shows its master's shapes. It goes on for the
 * life of the page.
 */
export function followMasterEdits(): void {
  editor.subscribe(({ master, revision }, previous) => {
    // After a failure, the next edit tries again.
    if (master && revision !== previous.revision) turns.run(redrawOtherParts).catch(() => {});
  });
}

async function redrawOtherParts(): Promise<void> {
  if (!editor.getState().master) return;
  const fresh = (await api.masterEnter(RENDER_FIT_WIDTH_PX))?.items;
  const { master } = editor.getState();
  const open = master?.items[master.index];
  if (fresh && open) editor.setState({ master: { ...master, items: fresh.with(master.index, open) } });
}

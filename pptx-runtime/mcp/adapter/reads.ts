import { compact } from "../../../shared/index.ts";
import { readPageTemplate as readTemplate } from "../../authoring/index.ts";
import {
  type ElementState,
  type FontAdviceRequest,
  type RecalledDeck,
  type RememberedDeck,
  type SlideState,
  SlidesWorkspaceError,
} from "../../workspace/index.ts";
import { authorize } from "./authorize.ts";
import type { Adapter, Binding, DeckSnapshot } from "./records.ts";
import { runStateOf } from "./run-state.ts";

export interface PageRead {
  readonly snapshot: DeckSnapshot;
  readonly state: SlideState;
  readonly slideIndex: number;
}

export function snapshotOf(
  { workspace }: Adapter,
  binding: Binding,
  snapshot = workspace.querySnapshot(binding.accessToken),
): DeckSnapshot {
  return compact({ ...snapshot, aiRun: runStateOf(binding), workingPath: workspace.documentPath(binding.documentId) });
}

/** A key for requests that is the same for every capability of a binding. */
export function requestScope(adapter: Adapter, capability: string): string {
  return authorize(adapter, capability).bindingId;
}

export function documentId(adapter: Adapter, capability: string): string {
  return authorize(adapter, capability).documentId;
}

export function read(adapter: Adapter, capability: string): DeckSnapshot {
  return snapshotOf(adapter, authorize(adapter, capability));
}

export function readSlideState(adapter: Adapter, capability: string, slideIndex: number): SlideState {
  return adapter.workspace.querySlideState(authorize(adapter, capability).accessToken, slideIndex);
}

export async function readPage(adapter: Adapter, capability: string, slideId: string): Promise<PageRead> {
  const binding = authorize(adapter, capability);
  await adapter.beforePage?.(binding.documentId, slideId);
  const snapshot = snapshotOf(adapter, binding);
  const slideIndex = snapshot.slideIds.indexOf(slideId);
  if (slideIndex < 0) throw new SlidesWorkspaceError("SLIDE_NOT_FOUND", "The assigned page was deleted");
  const state = adapter.workspace.querySlideState(binding.accessToken, slideIndex);
  const hasTranslatableText = state.elements.flatMap(textsOf).some(holdsLetters);
  return { snapshot: { ...snapshot, hasTranslatableText }, state, slideIndex };
}

export function holdsLetters(text: string): boolean {
  return /\p{L}/u.test(text);
}

function textsOf({ paragraphs = [], chartText = [], table }: ElementState): string[] {
  const inCells = table?.rows.flat().flatMap((cell) => cell.text?.paragraphs ?? []) ?? [];
  return [...[...paragraphs, ...inCells].flatMap(({ runs }) => runs), ...chartText].map(({ text }) => text);
}

/** Commits what a person is typing, so that it isn't overwritten unseen. */
export async function takeOverTyping(adapter: Adapter, capability: string): Promise<void> {
  await adapter.beforePage?.(authorize(adapter, capability).documentId);
}

export function suggestFontSize(adapter: Adapter, capability: string, request: FontAdviceRequest) {
  return adapter.workspace.queryFontSizeSuggestion(authorize(adapter, capability).accessToken, request);
}

export function missingFonts(adapter: Adapter, capability: string, families: readonly string[]): string[] {
  return adapter.workspace.missingFonts(authorize(adapter, capability).accessToken, families);
}

/**
 * Notes that a tool has shown the agent the texts of a page, or of all. Returns whether the person has written some of
 * them since.
 */
export function noteTextsRead(adapter: Adapter, capability: string, slideIndex?: number): boolean {
  return adapter.workspace.noteTextsRead(authorize(adapter, capability).accessToken, slideIndex);
}

export function describeUnknownTexts(adapter: Adapter, capability: string): string | undefined {
  return adapter.workspace.describeUnknownTexts(authorize(adapter, capability).accessToken);
}

export function describeChangedPages(adapter: Adapter, capability: string): string | undefined {
  return adapter.workspace.describeChangedPages(authorize(adapter, capability).accessToken);
}

/** Reads what the agent knows, for its next session, and the file that this is about. */
export function rememberTexts(adapter: Adapter, capability: string): { path?: string; known: RememberedDeck } {
  const { accessToken, documentId } = authorize(adapter, capability);
  const { workspace } = adapter;
  return compact({ path: workspace.documentPath(documentId), known: workspace.rememberTexts(accessToken) });
}

export function recallTexts(adapter: Adapter, capability: string, recalled: RecalledDeck): boolean {
  return adapter.workspace.recallTexts(authorize(adapter, capability).accessToken, recalled);
}

export function readTemplateStructure(adapter: Adapter, capability: string) {
  return adapter.workspace.queryTemplateStructure(authorize(adapter, capability).accessToken);
}

export function readTemplateTexts(adapter: Adapter, capability: string) {
  return adapter.workspace.queryTemplateTexts(authorize(adapter, capability).accessToken);
}

export function readPageTemplate(
  adapter: Adapter,
  capability: string,
  slides: DeckSnapshot["slides"],
  slideIndex: number,
) {
  return readTemplate(adapter.workspace, authorize(adapter, capability).accessToken, slides, slideIndex);
}

/** The theme's colours under their names in a colour scheme. */
export function readThemeColors(adapter: Adapter, capability: string): Record<string, string> {
  const { colors } = adapter.workspace.querySlideTemplate(authorize(adapter, capability).accessToken, 0);
  const { tx1 = "", bg1 = "", ...accents } = Object.fromEntries(colors);
  return { ...accents, dk1: tx1, lt1: bg1 };
}

export function copyElements(adapter: Adapter, capability: string, slideIndex: number, ids: readonly string[]) {
  return adapter.workspace.copyElementsData(authorize(adapter, capability).accessToken, slideIndex, ids);
}

export function listSnapshots(adapter: Adapter, capability: string): { ids: number[]; snapshot: DeckSnapshot } {
  const binding = authorize(adapter, capability);
  return { ids: adapter.workspace.listAiSnapshots(binding.accessToken), snapshot: snapshotOf(adapter, binding) };
}

/** Reads of a whole document. Each sees one published version, and changes nothing but the render cache. */

import { compact } from "../../../shared/index.ts";
import type { OutlineSlide } from "../../analysis/index.ts";
import { type SlideSize, slideDurableId } from "../../file/index.ts";
import { historyAvailability } from "../events/publishing.ts";
import type { HistoryAvailability } from "../events/records.ts";
import { outlineOf } from "../rendering/outline.ts";
import type { WorkspaceRenderSlide } from "../rendering/render-cache.ts";
import { cachedSlide, cachedSlides } from "../rendering/render-slide.ts";
import type { Access, DocumentSession } from "../session/records.ts";
import { documentOf, requireAccess, type Workspace } from "../session/workspace.ts";

interface Version {
  readonly documentId: string;
  readonly revision: number;
  readonly stateId: string;
}

export type DocumentQuery =
  | { readonly kind: "document-status" }
  | { readonly kind: "full-state" }
  | { readonly kind: "slide"; readonly slideIndex: number };

/** An answer to a read. It is sent to pages, which refuse unknown keys. */
export type QueryResult<Slide = WorkspaceRenderSlide> = Version &
  (
    | { kind: "document-status"; fingerprint: string; dirty: boolean; actorCount: number; viewCount: number }
    | { kind: "full-state"; slides: readonly Slide[] }
    | { kind: "slide"; slideIndex: number; slide: Slide }
  );

export interface DocumentMetrics extends Version {
  readonly slideCount: number;
  readonly sizeEmu: SlideSize;
  /** The revision to which the caller's own latest write has led. */
  readonly lastWrite?: number;
}

/** A document's slides. All lists are in the order of the deck. */
export interface DocumentSnapshot extends Version {
  /** SHA-256 of the file as it was opened. */
  readonly fingerprint: string;
  readonly sizeEmu: SlideSize;
  readonly dirty: boolean;
  readonly slides: readonly WorkspaceRenderSlide[];
  readonly slideIds: readonly string[];
  readonly slideRevisions: readonly number[];
  readonly outlineSlides: readonly OutlineSlide[];
}

export async function query(workspace: Workspace, accessToken: string, asked: DocumentQuery): Promise<QueryResult> {
  const { document, fitWidthPx } = requireAccess(workspace, accessToken);
  const version = versionFields(document);
  if (asked.kind === "document-status") {
    const counts = { actorCount: document.actors.size, viewCount: document.views.size };
    return { kind: asked.kind, ...version, ...fileStatus(document), ...counts };
  }
  if (asked.kind === "full-state") {
    return { kind: asked.kind, ...version, slides: cachedSlides(workspace, document, fitWidthPx) };
  }
  const { slideIndex } = asked;
  return { kind: "slide", ...version, slideIndex, slide: cachedSlide(workspace, document, fitWidthPx, slideIndex) };
}

/** Reads the metrics, without rendering anything. */
export function documentMetrics(workspace: Workspace, accessToken: string): DocumentMetrics {
  const { document, lastWrite } = requireAccess(workspace, accessToken);
  const { slides, size } = document.state.opened.deck;
  return compact({ ...versionFields(document), slideCount: slides.length, sizeEmu: { ...size }, lastWrite });
}

/** Reads the status of undo and redo, without rendering anything. */
export function historyStatus(workspace: Workspace, accessToken: string): { revision: number; slideCount: number } {
  const { revision, slideCount } = documentMetrics(workspace, accessToken);
  return { revision, slideCount };
}

export function queryHistoryAvailability(workspace: Workspace, accessToken: string): HistoryAvailability {
  return historyAvailability(documentOf(workspace, accessToken));
}

export function renderSlide(workspace: Workspace, accessToken: string, slideIndex: number): WorkspaceRenderSlide {
  const { document, fitWidthPx } = requireAccess(workspace, accessToken);
  return cachedSlide(workspace, document, fitWidthPx, slideIndex);
}

export function querySnapshot(workspace: Workspace, accessToken: string): DocumentSnapshot {
  return snapshotOf(workspace, requireAccess(workspace, accessToken));
}

export function snapshotOf(workspace: Workspace, { document, fitWidthPx }: Access): DocumentSnapshot {
  const { slides, size } = document.state.opened.deck;
  const slideIds = slides.map(slideDurableId);
  return {
    ...versionFields(document),
    ...fileStatus(document),
    sizeEmu: { ...size },
    slides: cachedSlides(workspace, document, fitWidthPx),
    slideIds,
    slideRevisions: slideIds.map((slideId) => document.pageVersions.revisionOf(slideId)),
    outlineSlides: slides.map(outlineOf),
  };
}

function versionFields({ documentId, revision, stateId }: DocumentSession): Version {
  return { documentId, revision, stateId };
}

function fileStatus({ state, documentId }: DocumentSession): { fingerprint: string; dirty: boolean } {
  return { fingerprint: state.opened.deck.originalHash || documentId, dirty: state.dirty };
}

import { AsyncMutex } from "../../shared/index.ts";
import * as accessClose from "./closing/access-close.ts";
import { resolveAccessClose } from "./closing/close-decision.ts";
import * as quiesce from "./closing/quiesce.ts";
import { isShutdownCommitted, shutdown } from "./closing/shutdown.ts";
import { DocumentMutationCoordinator } from "./concurrency/document-chain.ts";
import { refreshDerivedState } from "./editing/derived-state.ts";
import { describeChangedPages } from "./editing/known-pages.ts";
import * as knownTexts from "./editing/known-texts.ts";
import { describeLastStep } from "./editing/last-step.ts";
import * as mutations from "./editing/mutations.ts";
import { recallTexts, rememberTexts } from "./editing/remembered-texts.ts";
import * as runs from "./editing/runs.ts";
import { presentDeck, presentIndex } from "./editing/shown-deck.ts";
import * as publishing from "./events/publishing.ts";
import { prepareOpen } from "./opening/ahead.ts";
import { attachActorToAccess } from "./opening/attach.ts";
import { open } from "./opening/open.ts";
import * as copies from "./reading/copies.ts";
import { missingFonts, queryFontSizeSuggestion } from "./reading/font-advice.ts";
import { backgroundImageMediaPath, readMediaResource } from "./reading/media.ts";
import * as queries from "./reading/queries.ts";
import { querySlideState } from "./reading/slide-state.ts";
import { querySlidesApi } from "./reading/slides-api.ts";
import {
  queryLayoutPage,
  querySlideTemplate,
  queryTemplateStructure,
  queryTemplateTexts,
  queryUniqueLinks,
} from "./reading/template-structure.ts";
import { readEditableTexts, readSearchableTexts } from "./reading/texts.ts";
import {
  checkpointAllDocuments,
  checkpointRecovery,
  checkpointSettledDocuments,
  recoveryStatus,
} from "./saving/checkpoint.ts";
import { discard } from "./saving/discard.ts";
import { assertUnchangedElsewhere, fileCondition } from "./saving/file-condition.ts";
import { returnRecoveredWork } from "./saving/return-recovered.ts";
import { assertSavable, save, saveAs } from "./saving/save.ts";
import { listDocumentPathBindingCommits } from "./saving/save-as.ts";
import { DocumentScheduler } from "./scheduler/scheduler.ts";
import { DocumentDurabilityRouter } from "./session/durability-router.ts";
import * as inspection from "./session/inspection.ts";
import { runOwnedOperation } from "./session/operations.ts";
import { type WorkspaceOptions, workspaceSettings } from "./session/options.ts";
import type { Workspace } from "./session/workspace.ts";
import * as crashContainment from "./views/crash-containment.ts";
import * as gestures from "./views/gestures.ts";
import * as masterEditing from "./views/master-editing.ts";
import * as rendererFlush from "./views/renderer-flush.ts";
import * as views from "./views/views.ts";

/**
 * Contains every open presentation of the process, which is the only way to edit one. Each method is the function of
 * the same name in the module of its concern, without that function's first argument. `session/workspace.ts` describes
 * their common data and their order.
 */
export class NativeSlidesWorkspace {
  readonly #workspace: Workspace;

  constructor(options: WorkspaceOptions) {
    this.#workspace = {
      settings: workspaceSettings(options),
      chain: new DocumentMutationCoordinator(),
      saveQueue: new DocumentMutationCoordinator(),
      mutex: new AsyncMutex(),
      scheduler: new DocumentScheduler({
        maxHistoryBytes: options.maxHistoryBytes,
        afterChange: refreshDerivedState,
        publishEvents: publishing.publishOutbox,
      }),
      durability: new DocumentDurabilityRouter(options.durability),
      admission: "accepting",
      documents: new Map(),
      documentsById: new Map(),
      pending: new Map(),
      ahead: new Map(),
      accesses: new Map(),
      views: new Map(),
      flushReservations: new Map(),
      closeReservations: new Map(),
      quiesceReservations: new Map(),
    };
  }

  // Opening
  readonly prepareOpen = this.#bind(prepareOpen);
  readonly open = this.#bind(open);
  readonly attachActorToAccess = this.#bind(attachActorToAccess);

  // Editing
  readonly mutate = this.#bind(mutations.mutate);
  readonly mutateBatch = this.#bind(mutations.mutateBatch);
  readonly replaceLastMutationBatch = this.#bind(mutations.replaceLastMutationBatch);
  readonly mutateEditScript = this.#bind(mutations.mutateEditScript);
  readonly noteTextsRead = this.#bind(knownTexts.noteTextsRead);
  readonly describeUnknownTexts = this.#bind(knownTexts.describeUnknownTexts);
  readonly describeChangedPages = this.#bind(describeChangedPages);
  readonly rememberTexts = this.#bind(rememberTexts);
  readonly recallTexts = this.#bind(recallTexts);
  readonly describeLastStep = this.#bind(describeLastStep);
  readonly undo = this.#bind(mutations.undo);
  readonly redo = this.#bind(mutations.redo);
  readonly runOwnedOperation = this.#bind(runOwnedOperation);

  // Agents' runs, compound operations and returning to the state before them
  readonly beginExclusiveRun = this.#bind(runs.beginExclusiveRun);
  readonly commitExclusiveRun = this.#bind(runs.commitExclusiveRun);
  readonly cancelExclusiveRun = this.#bind(runs.cancelExclusiveRun);
  readonly settledExclusiveRun = this.#bind(runs.settledExclusiveRun);
  readonly ownsExclusiveRun = this.#bind(runs.ownsExclusiveRun);
  readonly isHeldByRun = this.#bind(runs.isHeldByRun);
  readonly untilRunEnds = this.#bind(runs.untilRunEnds);
  readonly beginCompoundOperation = this.#bind(runs.beginCompoundOperation);
  readonly completeCompoundOperation = this.#bind(runs.completeCompoundOperation);
  readonly recordCompoundTerminalDecision = this.#bind(runs.recordCompoundTerminalDecision);
  readonly cancelCompoundOperation = this.#bind(runs.cancelCompoundOperation);
  readonly listAiSnapshots = this.#bind(runs.listAiSnapshots);
  readonly restoreAiSnapshot = this.#bind(runs.restoreAiSnapshot);
  readonly noteMcpActivity = this.#bind(publishing.noteMcpActivity);
  readonly setAiEditingActivity = this.#bind(publishing.setAiEditingActivity);
  readonly publishAiEditingActivity = this.#bind(publishing.publishAiEditingActivity);

  // Reading
  readonly query = this.#bind(queries.query);
  readonly querySnapshot = this.#bind(queries.querySnapshot);
  readonly presentDeck = this.#bind(presentDeck);
  readonly presentIndex = this.#bind(presentIndex);
  readonly documentMetrics = this.#bind(queries.documentMetrics);
  readonly queryHistoryAvailability = this.#bind(queries.queryHistoryAvailability);
  readonly historyStatus = this.#bind(queries.historyStatus);
  readonly renderSlide = this.#bind(queries.renderSlide);
  readonly querySlideState = this.#bind(querySlideState);
  readonly querySlidesApi = this.#bind(querySlidesApi);
  readonly queryTemplateStructure = this.#bind(queryTemplateStructure);
  readonly queryTemplateTexts = this.#bind(queryTemplateTexts);
  readonly querySlideTemplate = this.#bind(querySlideTemplate);
  readonly queryLayoutPage = this.#bind(queryLayoutPage);
  readonly queryUniqueLinks = this.#bind(queryUniqueLinks);
  readonly queryFontSizeSuggestion = this.#bind(queryFontSizeSuggestion);
  readonly readEditableTexts = this.#bind(readEditableTexts);
  readonly readSearchableTexts = this.#bind(readSearchableTexts);
  readonly readMediaResource = this.#bind(readMediaResource);
  readonly backgroundImageMediaPath = this.#bind(backgroundImageMediaPath);
  readonly copyElementsData = this.#bind(copies.copyElementsData);
  readonly missingFonts = this.#bind(missingFonts);
  readonly copySlideData = this.#bind(copies.copySlideData);
  readonly prepareHeaderFooter = this.#bind(copies.prepareHeaderFooter);
  readonly prepareGeneratedPage = this.#bind(copies.prepareGeneratedPage);

  // Saving
  readonly save = this.#bind(save);
  readonly assertSavable = this.#bind(assertSavable);
  readonly fileCondition = this.#bind(fileCondition);
  readonly assertUnchangedElsewhere = this.#bind(assertUnchangedElsewhere);
  readonly saveAs = this.#bind(saveAs);
  readonly discard = this.#bind(discard);
  readonly checkpointRecovery = this.#bind(checkpointRecovery);
  readonly returnRecoveredWork = this.#bind(returnRecoveredWork);
  readonly recoveryStatus = this.#bind(recoveryStatus);
  readonly checkpointAllDocuments = this.#bind(checkpointAllDocuments);
  readonly checkpointSettledDocuments = this.#bind(checkpointSettledDocuments);
  readonly listDocumentPathBindingCommits = this.#bind(listDocumentPathBindingCommits);

  // Views
  readonly attachView = this.#bind(views.attachView);
  readonly updateView = this.#bind(views.updateView);
  readonly inspectView = this.#bind(views.inspectView);
  readonly selectionEditRefs = this.#bind(views.selectionEditRefs);
  readonly detachView = this.#bind(views.detachView);

  // Renderer flushes
  readonly beginRendererFlush = this.#bind(rendererFlush.beginRendererFlush);
  readonly authorizeRendererFlushInvocation = this.#bind(rendererFlush.authorizeRendererFlushInvocation);
  readonly applyRendererFlush = this.#bind(rendererFlush.applyRendererFlush);
  readonly waitRendererFlush = this.#bind(rendererFlush.waitRendererFlush);
  readonly cancelRendererFlush = this.#bind(rendererFlush.cancelRendererFlush);

  // Gestures
  readonly beginGesture = this.#bind(gestures.beginGesture);
  readonly updateGesture = this.#bind(gestures.updateGesture);
  readonly inspectGesture = this.#bind(gestures.inspectGesture);
  readonly renderGesturePreview = this.#bind(gestures.renderGesturePreview);
  readonly commitGesture = this.#bind(gestures.commitGesture);
  readonly cancelGesture = this.#bind(gestures.cancelGesture);

  // Master editing
  readonly enterMaster = this.#bind(masterEditing.enterMaster);
  readonly openMaster = this.#bind(masterEditing.openMaster);
  readonly closeMaster = this.#bind(masterEditing.closeMaster);
  readonly activeMasterPart = this.#bind(masterEditing.activeMasterPart);
  readonly renderActiveMaster = this.#bind(masterEditing.renderActiveMaster);
  readonly previewActiveMaster = this.#bind(masterEditing.previewActiveMaster);
  readonly hasActiveMasterEdit = this.#bind(masterEditing.hasActiveMasterEdit);

  // Crashed pages
  readonly containRendererCrash = this.#bind(crashContainment.containRendererCrash);
  readonly reattachCrashContainedView = this.#bind(crashContainment.reattachCrashContainedView);
  readonly saveCrashRecovery = this.#bind(crashContainment.saveCrashRecovery);
  readonly saveCrashRecoveryAs = this.#bind(crashContainment.saveCrashRecoveryAs);

  // Closing an access
  readonly beginCloseAccess = this.#bind(accessClose.beginCloseAccess);
  readonly continueAccessClose = this.#bind(accessClose.continueAccessClose);
  readonly cancelAccessClose = this.#bind(accessClose.cancelAccessClose);
  readonly retainCrashRecoveryAndCloseAccess = this.#bind(accessClose.retainCrashRecoveryAndCloseAccess);
  readonly resolveAccessClose = this.#bind(resolveAccessClose);

  // Quitting
  readonly beginQuiesce = this.#bind(quiesce.beginQuiesce);
  readonly continueQuiesce = this.#bind(quiesce.continueQuiesce);
  readonly resolveQuiesce = this.#bind(quiesce.resolveQuiesce);
  readonly cancelQuiesce = this.#bind(quiesce.cancelQuiesce);
  readonly shutdown = this.#bind(shutdown);
  readonly isShutdownCommitted = this.#bind(isShutdownCommitted);

  // The workspace itself
  readonly documentPath = this.#bind(inspection.documentPath);
  readonly documentMutationOwner = this.#bind(inspection.documentMutationOwner);
  readonly persistenceStatus = this.#bind(inspection.persistenceStatus);
  readonly saveOwnerActorId = this.#bind(inspection.saveOwnerActorId);
  readonly inspect = this.#bind(inspection.inspect);
  readonly inspectMemory = this.#bind(inspection.inspectMemory);

  #bind<Args extends unknown[], Result>(operation: (workspace: Workspace, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#workspace, ...args);
  }
}

/** Creates the slides host. To add a concern, add a line to one of these lists. */
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { OsDocumentOwnershipGuard, StableDocumentSource, WorkspaceSavePolicy } from "../../../machine/index.ts";
import { SLIDES_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { NodeSlidesRenderResources } from "../../../pptx-runtime/host-services/index.ts";
import { createSlidesApiHandlerRegistry, SlidesApiService } from "../../../pptx-runtime/page-service/index.ts";
import { ResilientPersistenceFactory } from "../../../pptx-runtime/persistence/index.ts";
import { NativeSlidesWorkspace } from "../../../pptx-runtime/workspace/index.ts";
import { appendLog, pageFolder, pagePath, ShutdownSequence, workerPath } from "../../base/index.ts";
import { recentFilesOf } from "../../editor-surface/index.ts";
import {
  configureSlidesSession,
  NativeSlidesIpcRouter,
  PptxResourceStreamBroker,
  RendererLocationPolicy,
  ViewPictures,
  WebContentsRegistry,
} from "../ipc/index.ts";
import { publishSavedDocument } from "./agents/publication.ts";
import { aiMethods } from "./ai/methods.ts";
import { registerPanelChannels } from "./ai/panel-channels.ts";
import { createAiServices } from "./ai/services.ts";
import { resetAutoSave } from "./autosave/autosave.ts";
import { earlierVersionHandlers, removeOldVersions } from "./autosave/earlier-version.ts";
import { startSavingLoops } from "./autosave/loops.ts";
import { PptxDisplayCaptureBroker } from "./capture/grants.ts";
import { captureHandlers } from "./capture/handlers.ts";
import { clipboardMethods } from "./clipboard/methods.ts";
import { SlidesClipboard } from "./clipboard/slides-clipboard.ts";
import { documentMethods } from "./documents/methods.ts";
import { pathAliasHandlers } from "./documents/path-aliases.ts";
import { synchronizeSavedPath } from "./documents/save-as.ts";
import { PptxReloadCoordinator } from "./editors/reload-coordinator.ts";
import { exportedFileHandlers, exportPickerMethods } from "./exporting/grants.ts";
import { imageExportMethods } from "./exporting/images.ts";
import { removeOldSpools } from "./exporting/old-spools.ts";
import { flushAnswers } from "./flush/answers.ts";
import { PptxTrustedInputBroker } from "./input/trusted-input.ts";
import { PptxMediaUtilitySupervisor } from "./media/supervisor.ts";
import type { InternalHandlers } from "./messages/internal-handlers.ts";
import { sendSlidesEvent } from "./messages/outgoing.ts";
import { registerIpc } from "./messages/registration.ts";
import { viewHandlers } from "./messages/view-handlers.ts";
import { createApiPlatform } from "./platform/api-platform.ts";
import type { PlatformMethods } from "./platform/methods.ts";
import { surroundingsMethods, watchSurroundings } from "./platform/surroundings.ts";
import { serveMedia } from "./playback/addresses.ts";
import { PptxMediaProtocolBroker } from "./playback/media-broker.ts";
import { preferenceHandlers, preferenceMethods } from "./preferences/handlers.ts";
import { PptxUiPreferenceStore } from "./preferences/ui-preference-store.ts";
import { printingMethods } from "./printing/methods.ts";
import { reportProtectionLost } from "./recovery/offer.ts";
import { PptxPresentationCoordinator } from "./show/coordinator.ts";
import { readForAudience } from "./show/mirror.ts";
import { showHandlers, showMethods } from "./show/requests.ts";
import { SLIDES_PAGE, type SlidesHost, type SlidesHostOptions } from "./state/host.ts";
import { notePersistence } from "./surface/events.ts";
import { PptOpenGrantBroker } from "./surface/open-grants.ts";
import { editorWindowHandlers } from "./windows/editor-window.ts";

const PLATFORM_METHODS: PlatformMethods = {
  ...aiMethods,
  ...clipboardMethods,
  ...documentMethods,
  ...exportPickerMethods,
  ...imageExportMethods,
  ...preferenceMethods,
  ...printingMethods,
  ...showMethods,
  ...surroundingsMethods,
};

const INTERNAL_HANDLERS: InternalHandlers = {
  ...captureHandlers,
  ...earlierVersionHandlers,
  ...editorWindowHandlers,
  ...exportedFileHandlers,
  ...flushAnswers,
  ...pathAliasHandlers,
  ...preferenceHandlers,
  ...showHandlers,
  ...viewHandlers,
};

export function assembleHost(options: SlidesHostOptions): SlidesHost {
  const { app } = options;
  const inUserData = (name: string) => join(app.paths.userData, name);
  // This comes first, since it throws if an option is invalid.
  const locationPolicy = locationPolicyFor(options);
  const session = app.session("quorvel-pptx");
  configureSlidesSession(session, locationPolicy);

  const ownership = new OsDocumentOwnershipGuard({ lockDirectory: inUserData("pptx-document-locks") });
  const holds = new OsDocumentOwnershipGuard({ lockDirectory: inUserData("pptx-recovery-locks") });
  const generations = { rootDirectory: inUserData("pptx-recovery-v3"), holds };
  const source = new StableDocumentSource();
  const savePolicy = new WorkspaceSavePolicy({ source, ownership });
  const renderResources = new NodeSlidesRenderResources();
  const workspace = new NativeSlidesWorkspace({
    source,
    ownership,
    savePolicy,
    renderResources,
    persistenceFactory: new ResilientPersistenceFactory({
      ...generations,
      onProtectionLost: (cause) => reportProtectionLost(host, cause),
      legacyRootDirectory: inUserData("pptx-recovery"),
      ownership,
      saveGrantOf: (path) => savePolicy.grantOf(path),
    }),
    fontRegistryStats: () => renderResources.fontRegistryStats(),
    onDocumentPersistenceChanged(status) {
      resetAutoSave(host, status, Date.now());
      notePersistence(host, status);
    },
    onDocumentSaved: (saved) => publishSavedDocument(host, saved),
    onDocumentPathBindingCommitted: ({ documentId }) => synchronizeSavedPath(host, documentId),
  });

  const spoolRoot = inUserData("pptx-resource-spool");
  const mediaSpoolRoot = join(spoolRoot, "media-utility");
  for (const folder of [spoolRoot, mediaSpoolRoot]) void removeOldSpools(folder);
  void removeOldVersions(app.paths.userData);

  const registry = new WebContentsRegistry();
  const pictures = new ViewPictures((id, message) =>
    host.editors.get(id)?.page.send(SLIDES_CHANNELS.pictures, message),
  );
  const api = new SlidesApiService({ workspace, platform: createApiPlatform(() => host, PLATFORM_METHODS) });
  const router = new NativeSlidesIpcRouter({
    workspace,
    registry,
    pictures,
    publicApi: api,
    audiencePublicApi: createSlidesApiHandlerRegistry((_token, ...request) => readForAudience(host, ...request)),
    sendEvent(id, event) {
      const editor = host.editors.get(id);
      if (editor) sendSlidesEvent(host, editor, event);
    },
    diagnostic: (message) => appendLog(message, "ERROR", "pptx-native"),
  });

  const host: SlidesHost = {
    options,
    workspace,
    source,
    ownership,
    savePolicy,
    renderResources,
    session,
    locationPolicy,
    registry,
    pictures,
    api,
    router,
    dialogs: options.dialogs ?? app.dialogs,
    streams: new PptxResourceStreamBroker({ spoolRoot }),
    preferences: new PptxUiPreferenceStore(inUserData("pptx-slides-ui-preferences.json")),
    recentFiles: recentFilesOf(app, "pptx"),
    trustedInput: new PptxTrustedInputBroker(),
    assistantPresses: new PptxTrustedInputBroker(),
    clipboard: new SlidesClipboard(app.system.clipboard),
    displayCapture: new PptxDisplayCaptureBroker(),
    mediaUtility: new PptxMediaUtilitySupervisor({
      workerPath: workerPath(options.installation, "pptx-media-utility"),
      spoolRoot: mediaSpoolRoot,
    }),
    reloads: new PptxReloadCoordinator(),
    presentations: new PptxPresentationCoordinator(),
    playback: new PptxMediaProtocolBroker(),
    editors: new Map(),
    ai: createAiServices(() => host, options),
    aiSettingsRevision: 0,
    copyOpenings: new Map(),
    saveOrigins: new Map(),
    threadSavedAt: new Map(),
    mcpRequestSources: new Set(),
    processSecret: "",
    theme: "system",
    hosted: new Map(),
    shellWindows: new Map(),
    openGrants: new PptOpenGrantBroker(),
    consumedAttestations: new Map(),
    generations,
    autoSaveStates: new Map(),
    recoveryCheckpointStates: new Map(),
    earlierVersions: new Map(),
    phase: "active",
    shutdownSequence: new ShutdownSequence(),
    services: [],
  };
  host.services.push(
    { key: "saving-loops", run: startSavingLoops(host) },
    { key: "recovery-holds", run: () => holds.dispose() },
    { key: "ai-host", run: () => host.ai.service.dispose() },
    { key: "listeners", run: watchSurroundings(host) },
    { key: "media-utility", run: () => host.mediaUtility.dispose() },
    { key: "media-protocol", run: serveMedia(host) },
    { key: "resource-streams", run: () => host.streams.dispose() },
    { key: "generated-pages", run: () => host.ai.generatedPages.dispose() },
    { key: "attachments", run: () => host.ai.attachments.dispose() },
    { key: "panel-ipc", run: registerPanelChannels(host) },
    { key: "ipc", run: registerIpc(host, INTERNAL_HANDLERS) },
  );
  return host;
}

function locationPolicyFor({ installation, devRendererUrl }: SlidesHostOptions): RendererLocationPolicy {
  if (devRendererUrl) {
    const routeRoot = new URL(".", devRendererUrl).pathname;
    return RendererLocationPolicy.development({ entryUrl: devRendererUrl, routeRoot });
  }
  const entryUrl = pathToFileURL(pagePath(installation, SLIDES_PAGE)).href;
  return RendererLocationPolicy.packaged({ rootPath: pageFolder(installation, SLIDES_PAGE), entryUrl });
}

/**
 * The state that the launcher's functions share; each concern is a folder of plain functions over this record. They
 * interleave at each await, and a quit may begin at any of these points.
 */
import type { DesktopApp } from "@quorvel/desktop";
import type { DesktopData, PptxSurfaceMode, XlsxSurfaceMode } from "../../shared/desktop/index.ts";
import type { DocumentQueue, FontScale, Installation, Preferences } from "../base/index.ts";
import type { DesktopPet } from "../pet/index.ts";
import type {
  BackendWatchdog,
  ServiceHostHandle,
  ServiceUrls,
  StartupStateController,
  UpdateExecutorLaunch,
  UpdateTransaction,
} from "../services/index.ts";
import type { ShellServices } from "../shell/index.ts";
import type { LateSlidesHost } from "../slides/host/index.ts";
import type { DesktopRecovery, MainWindow } from "../window/index.ts";
import type { XlsxNativeHost, XlsxQuitLifecycle } from "../workbooks/host/index.ts";
import type { XlsxSurfaces } from "../workbooks/surface/index.ts";
import type { Activations } from "./activation/dispatch.ts";
import type { GpuCompatibility } from "./engine/gpu-compat.ts";
import type { SlidesGate } from "./slides/gate.ts";

/** The facts that are known before the first instance takes over. */
export interface LaunchFacts {
  readonly launchId: string;
  readonly app: DesktopApp;
  readonly installation: Installation;
  readonly args: readonly string[];
  /** The addresses of the services in development mode, in which they are started separately. */
  readonly development: ServiceUrls | undefined;
  readonly pptxSurfaceMode: PptxSurfaceMode;
  readonly xlsxSurfaceMode: XlsxSurfaceMode;
  readonly gpu: GpuCompatibility;
}

export interface Slides {
  readonly host: LateSlidesHost;
  readonly gate: SlidesGate;
  /** Lets the person pick a presentation, and opens it. */
  openPptx(): Promise<DesktopData<"pptx.open">>;
  openDeck(path: string): Promise<void>;
  /** Opens recovered work. Resolves once an editor shows it. */
  openRecovered(path: string): Promise<void>;
  /** Creates a presentation without a file. Undefined if presentations have windows of their own. */
  createDeck?(): Promise<void>;
}

export interface Workbooks {
  readonly host: XlsxNativeHost;
  readonly surfaces: XlsxSurfaces;
  readonly quit: XlsxQuitLifecycle;
}

/** The action after the exit. */
type TerminalEffect =
  { readonly kind: "restart" } | { readonly kind: "install-update"; readonly launch: UpdateExecutorLaunch };

export interface Launcher extends LaunchFacts {
  readonly preferences: Preferences;
  readonly fontScale: FontScale;
  readonly mainWindow: MainWindow;
  readonly shell: ShellServices;
  readonly pet: DesktopPet;
  readonly recovery: DesktopRecovery;
  readonly startupState: StartupStateController;
  readonly activations: Activations;
  readonly decks: DocumentQueue;
  /** The workbooks that wait to be opened in windows of their own. */
  readonly workbookQueue: DocumentQueue;
  /** The ids of the envelopes whose decks have been queued, oldest first. */
  readonly handledPptxActivationIds: Set<string>;

  // Set in the course of the start
  serviceChild?: ServiceHostHandle;
  /** Whether the start-up handles the end of a service host itself. */
  startupCaptureOwned?: boolean;
  urls?: ServiceUrls;
  slides?: Slides | undefined;
  workbooks?: Workbooks | undefined;
  /** Restarts the workbooks after a quit was refused when they had closed. */
  restartWorkbooks?: () => Promise<void>;
  /** Whether workbooks can't be opened in this run. */
  xlsxHostInitFailed?: boolean;
  watchdog?: BackendWatchdog;
  /** The last update that was requested. */
  update?: UpdateTransaction;

  // The end
  /** The running quit. It only settles if the quit is refused. */
  quitting?: Promise<void> | undefined;
  pendingTerminalEffect?: TerminalEffect | undefined;
  /** Whether another launch has come during this quit. */
  relaunchAfterQuit?: boolean;
  /** Whether the system is ending the session: nobody is asked, and nothing is started again. */
  osShutdownOnly?: boolean;
}

export function launchIdentity({ launchId, installation }: Pick<LaunchFacts, "launchId" | "installation">) {
  return { launchId, buildVersion: installation.version };
}

import {
  emitDesktopResourceObservation,
  getDesktopSpoolWriter,
  type ResourceObservation,
  sampleDesktopProcessResources,
} from "../../services/index.ts";
import { type Launcher, launchIdentity } from "../state.ts";

type Occasion = Pick<ResourceObservation, "causeCode" | "trigger" | "desktopRecoveryId">;

export function emitResourceSample(launcher: Launcher, occasion: Occasion): void {
  const sample = sampleDesktopProcessResources({ getWindowCount: () => launcher.app.windows.length });
  emitDesktopResourceObservation(getDesktopSpoolWriter(), { ...launchIdentity(launcher), ...occasion, sample });
}

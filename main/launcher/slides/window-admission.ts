import type { SurfaceAdmission } from "../../slides/host/index.ts";

/** Replaces the surface manager in a quit if each presentation has a window of its own. */
export class WindowAdmission implements SurfaceAdmission {
  #state: "accepting" | "quiescing" | "closed" = "accepting";

  beginQuiesce(): void {
    if (this.#state === "closed") throw new Error("Native window admission is closed");
    this.#state = "quiescing";
  }

  cancelQuiesce(): void {
    this.#leaveQuiescing("accepting");
  }

  commitQuiesce(): void {
    this.#leaveQuiescing("closed");
  }

  #leaveQuiescing(next: "accepting" | "closed"): void {
    if (this.#state !== "quiescing") throw new Error("Native window admission is not quiescing");
    this.#state = next;
  }
}

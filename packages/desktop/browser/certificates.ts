/** Decides about certificate errors for all pages, frames and sockets. The person can't ignore them. */
import { Observable } from "../base/events.ts";
import type { Channel } from "./connection.ts";
import type { EngineSettings } from "./switches.ts";

export class CertificateGate extends Observable<{ refused: [url: string, code: string] }> {
  /**
   * Handles certificate errors. The browser reports a refused request as a cancelled one, so `refused` reports the real
   * reason first.
   */
  async guard(browser: Channel, accepts: EngineSettings["acceptsCertificate"] = () => false): Promise<void> {
    browser.on("Security.certificateError", async ({ eventId, requestURL, errorType }) => {
      const isAccepted = await Promise.resolve(requestURL)
        .then(accepts)
        .catch(() => false);
      if (!isAccepted) this.events.emit("refused", requestURL, errorType);
      browser.post("Security.handleCertificateError", { eventId, action: isAccepted ? "continue" : "cancel" });
    });
    await Promise.all([
      browser.send("Security.enable"),
      browser.send("Security.setOverrideCertificateErrors", { override: true }),
    ]);
  }
}

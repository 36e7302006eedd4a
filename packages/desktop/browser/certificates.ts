/** The decision on certificate errors, for every page, frame and socket. The user is never offered a way past one. */
import { Observable } from "../base/events.ts";
import type { Channel } from "./connection.ts";
import type { EngineSettings } from "./switches.ts";

export class CertificateGate extends Observable<{ refused: [url: string, code: string] }> {
  /** The browser takes a refused request for a cancelled one, so `refused` tells the true reason first. */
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

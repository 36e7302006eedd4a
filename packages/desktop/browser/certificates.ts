/** The decision on certificate errors, for every page, frame and socket. The user is never offered a way past one. */
import { Observable } from "../base/events.ts";
import type { Channel } from "./connection.ts";

/** Exactly these. The browser's own switch would add all of 127.0.0.0/8 and every name under `.localhost`. */
const LOCAL_SERVICE_HOSTS = ["127.0.0.1", "localhost"];

export class CertificateGate extends Observable<{ refused: [url: string, code: string] }> {
  /** The browser takes a refused request for a cancelled one, so `refused` tells the true reason first. */
  async guard(browser: Channel, trustsLocalServices: boolean): Promise<void> {
    browser.on("Security.certificateError", ({ eventId, requestURL, errorType }) => {
      const host = URL.canParse(requestURL) ? new URL(requestURL).hostname : "";
      const isTrusted = trustsLocalServices && LOCAL_SERVICE_HOSTS.includes(host);
      if (!isTrusted) this.events.emit("refused", requestURL, errorType);
      browser.post("Security.handleCertificateError", { eventId, action: isTrusted ? "continue" : "cancel" });
    });
    await Promise.all([
      browser.send("Security.enable"),
      browser.send("Security.setOverrideCertificateErrors", { override: true }),
    ]);
  }
}

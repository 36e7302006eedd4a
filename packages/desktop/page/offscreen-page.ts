/** An invisible page for creating PDFs and pictures, in a browser without a display. */
import type { Size } from "../base/rectangles.ts";
import type { Browser } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { readStream } from "../browser/read-stream.ts";
import { DesktopPage, type PageOptions, type PageServices } from "./desktop-page.ts";
import { TopLevelSeat } from "./top-level-seat.ts";

export interface OffscreenPageOptions extends PageOptions {
  readonly size?: Size;
}

export class OffscreenPage extends DesktopPage {
  readonly #top: Channel;

  /**
   * @internal Opens a page. Its cookies and storage are only in memory, and separate from all others whatever its
   * session is.
   */
  static async open(browser: Browser, services: PageServices, options: OffscreenPageOptions): Promise<OffscreenPage> {
    const { browserContextId } = await browser.channel.send("Target.createBrowserContext", {});
    const dispose = () => browser.channel.post("Target.disposeBrowserContext", { browserContextId });
    try {
      await browser.channel.send("Browser.setDownloadBehavior", { behavior: "deny", browserContextId });
      const target = await browser.openBlankTarget({ browserContextId });
      target.channel.on("closed", dispose);
      const metrics = options.size && { ...options.size, deviceScaleFactor: 1, mobile: false };
      if (metrics) await target.channel.send("Emulation.setDeviceMetricsOverride", metrics);
      return new OffscreenPage(new TopLevelSeat(browser, target), services, options);
    } catch (error) {
      dispose();
      throw error;
    }
  }

  private constructor(seat: TopLevelSeat, services: PageServices, options: PageOptions) {
    super(seat, services, options);
    this.#top = seat.top;
  }

  /** Prints the page to PDF, with backgrounds and without margins, in the page size of the document's `@page` rule. */
  async printToPdf(): Promise<Uint8Array> {
    const { stream, data } = await this.#top.send("Page.printToPDF", {
      preferCSSPageSize: true,
      printBackground: true,
      marginTop: 0,
      marginRight: 0,
      marginBottom: 0,
      marginLeft: 0,
      transferMode: "ReturnAsStream",
    });
    return stream === undefined ? Buffer.from(data, "base64") : readStream(this.#top, stream);
  }
}

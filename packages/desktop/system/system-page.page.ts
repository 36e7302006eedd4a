/**
 * The script of the system page, which uses the functions for the desktop that browsers have. Bytes are sent as base64.
 */
import type { Rectangle } from "../base/rectangles.ts";

export interface Display {
  /** The display's id, which stays the same while it is connected. */
  readonly id: number;
  readonly label: string;
  readonly bounds: Rectangle;
  readonly workArea: Rectangle;
  readonly scaleFactor: number;
  readonly isPrimary: boolean;
}

export interface Surroundings {
  readonly displays: readonly Display[];
  readonly prefersDark: boolean;
}

export type SystemSignal =
  | { readonly kind: "surroundings"; readonly surroundings: Surroundings }
  | { readonly kind: "notification"; readonly id: number; readonly event: "click" | "close" };

interface DetailedScreen extends Screen, EventTarget {
  readonly left: number;
  readonly top: number;
  readonly availLeft: number;
  readonly availTop: number;
  readonly devicePixelRatio: number;
  readonly isPrimary: boolean;
  readonly label: string;
}

declare function getScreenDetails(): Promise<EventTarget & { readonly screens: readonly DetailedScreen[] }>;
declare function systemSignal(json: string): void;

export type SystemApi = ReturnType<typeof startSystemPage>;

export function startSystemPage() {
  const signal = (message: SystemSignal) => systemSignal(JSON.stringify(message));
  const dark = matchMedia("(prefers-color-scheme: dark)");
  const displayIds = new Map<DetailedScreen, number>();
  const notifications = new Map<number, Notification>();

  function describe(screen: DetailedScreen): Display {
    const id = displayIds.get(screen) ?? displayIds.size + 1;
    displayIds.set(screen, id);
    screen.addEventListener("change", report);
    return {
      id,
      label: screen.label,
      bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
      workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
      scaleFactor: screen.devicePixelRatio,
      isPrimary: screen.isPrimary,
    };
  }

  async function surroundings(): Promise<Surroundings> {
    const details = await getScreenDetails();
    details.addEventListener("screenschange", report);
    dark.addEventListener("change", report);
    return { displays: details.screens.map(describe), prefersDark: dark.matches };
  }

  async function report(): Promise<void> {
    signal({ kind: "surroundings", surroundings: await surroundings() });
  }

  const toBlob = async (type: string, base64: string) =>
    new Blob([await (await fetch(`data:;base64,${base64}`)).arrayBuffer()], { type: type.replace(/^web /, "") });

  function toBase64(blob: Blob): Promise<string> {
    return new Promise((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result).replace(/^[^,]*,?/, ""));
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(blob);
    });
  }

  const digestOf = async (blob: Blob) =>
    toBase64(new Blob([await crypto.subtle.digest("SHA-256", await blob.arrayBuffer())]));

  return {
    surroundings,
    locale: () => navigator.language,
    clipboardTypes: async () => (await navigator.clipboard.read()).flatMap((item) => item.types),
    /** Reads the clipboard. Content whose digest the caller knows isn't sent again. */
    async readClipboard(type: string, known: string | null) {
      const item = (await navigator.clipboard.read()).find(({ types }) => types.includes(type));
      if (!item) return null;
      const blob = await item.getType(type);
      if (known !== null && (await digestOf(blob)) === known) return "as written" as const;
      return { base64: await toBase64(blob) };
    },
    /** Whether the clipboard has exactly these types and contents. */
    async clipboardHolds(digests: readonly (readonly [type: string, digest: string])[]) {
      const [item, ...others] = await navigator.clipboard.read();
      if (!item || others.length > 0 || item.types.length !== digests.length) return false;
      const isSame = digests.map(
        async ([type, digest]) => item.types.includes(type) && (await digestOf(await item.getType(type))) === digest,
      );
      return (await Promise.all(isSame)).every(Boolean);
    },
    async writeClipboard(formats: readonly (readonly [type: string, base64: string])[]) {
      const blobs = await Promise.all(formats.map(async ([type, base64]) => [type, await toBlob(type, base64)]));
      await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
    },
    async imageSize(base64: string) {
      const picture = await createImageBitmap(await toBlob("", base64));
      const { width, height } = picture;
      picture.close();
      return { width, height };
    },
    async squarePixels(address: string, side: number) {
      const picture = Object.assign(new Image(), { src: address });
      await new Promise((onload, onerror) => Object.assign(picture, { onload, onerror }));
      const canvas = new OffscreenCanvas(side, side).getContext("2d");
      if (!canvas) throw new Error("No canvas");
      canvas.imageSmoothingQuality = "high";
      canvas.drawImage(picture, 0, 0, side, side);
      return [...canvas.getImageData(0, 0, side, side).data];
    },
    notify: (id: number, title: string, options: NotificationOptions) =>
      new Promise<boolean>((shown) => {
        const notification = new Notification(title, options);
        notifications.set(id, notification);
        notification.onshow = () => shown(true);
        notification.onerror = () => shown(false);
        notification.onclick = (event) => {
          event.preventDefault();
          signal({ kind: "notification", id, event: "click" });
        };
        notification.onclose = () => {
          notifications.delete(id);
          signal({ kind: "notification", id, event: "close" });
        };
      }),
    closeNotification: (id: number) => notifications.get(id)?.close(),
  };
}

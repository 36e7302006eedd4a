/** Controls the desktop's view of the cloud documents, which lies over a slot of this page. */
import { useCallback, useEffect, useRef, useState } from "react";
import { DOCUMENTS_LOGIN_EXPIRED } from "../../../shared/conversation/index.ts";
import { ended, errorCode } from "../../../shared/index.ts";
import type { SurfaceBounds } from "../../../shared/surfaces/index.ts";
import { BackendError } from "../backend-access/index.ts";
import { invokeDesktopChannel, subscribeDesktopMessages, useIsSlotCovered } from "../desktop/index.ts";
import { addressWithTicket, openTessaryDocument, withoutTicket } from "./document-address.ts";
import { t } from "./texts.ts";

type TessaryPhase =
  | { readonly state: "loading" | "ready" }
  | { readonly state: "failed"; readonly message: string; readonly authExpired: boolean };

function toFailure(error: unknown): TessaryPhase {
  const code = errorCode(error) ?? "";
  const message = error instanceof BackendError ? error.message : t.failedWith({ code });
  return { state: "failed", message, authExpired: code === DOCUMENTS_LOGIN_EXPIRED };
}

/** The address to open. If there is a session, it needs no ticket, unless the service has asked for one. */
async function addressOf(page: string | undefined, needsTicket: boolean): Promise<string> {
  const { sessionReady } = await invokeDesktopChannel("tessary.getSessionReady");
  return page !== undefined && sessionReady && !needsTicket ? page : addressWithTicket(page);
}

/**
 * Shows a page of the service, or its start. The view is closed when the component is unmounted; its session lasts
 * until the person logs out.
 */
export function useTessaryViewport(page: string | undefined) {
  const [phase, setPhase] = useState<TessaryPhase>({ state: "loading" });
  const [address, setAddress] = useState<string>();
  const place = useRef<SurfaceBounds>(undefined);
  const latest = useRef(0);

  const open = useCallback(async (wanted: string | undefined, needsTicket = false) => {
    const own = ++latest.current;
    setPhase({ state: "loading" });
    setAddress(wanted);
    try {
      const url = await addressOf(wanted, needsTicket);
      if (own !== latest.current || !place.current) return;
      setAddress(withoutTicket(url));
      // The view stays hidden until it has loaded, because it would cover the page's own messages.
      await invokeDesktopChannel("tessary.open", { url, rect: place.current, visible: false, force: true });
    } catch (error) {
      if (own === latest.current) setPhase(toFailure(error));
    }
  }, []);

  useEffect(() => void open(page), [open, page]);
  useEffect(() => {
    const stopState = subscribeDesktopMessages("tessary-state", ({ state, error = "" }) => {
      // Later states, as the person moves within the service, aren't shown here.
      if (state === "ready") setPhase({ state });
      else if (state === "failed") setPhase({ state, message: t.failedWith({ code: error }), authExpired: false });
    });
    const stopReload = subscribeDesktopMessages("tessary-reload-requested", ({ currentUrl }) =>
      open(currentUrl === null ? undefined : withoutTicket(currentUrl), true),
    );
    return () => {
      stopState();
      stopReload();
      latest.current++;
      void ended(invokeDesktopChannel("tessary.close"));
    };
  }, [open]);

  const onBounds = useCallback((bounds: SurfaceBounds) => {
    place.current = bounds;
    void ended(invokeDesktopChannel("tessary.setBounds", bounds));
  }, []);
  const picture = useYieldingView(phase.state === "ready");
  /** The page that the person has reached within the service, or else the one that was opened. */
  async function currentPage() {
    const { currentUrl } = await invokeDesktopChannel("tessary.getSessionReady");
    return currentUrl === null ? address : withoutTicket(currentUrl);
  }
  return {
    phase,
    picture,
    onBounds,
    reload: async () => open(await currentPage()),
    canOpenOutside: address !== undefined,
    openOutside: async () => openTessaryDocument(await currentPage()),
  };
}

const DECODING_MS = 100;

/** Shows the view. While a pop-up covers it, the view is hidden, and this returns a picture to show in its place. */
function useYieldingView(isReady: boolean): string | undefined {
  const isCovered = useIsSlotCovered();
  const [picture, setPicture] = useState<string>();
  useEffect(() => {
    if (!isReady || !isCovered) {
      void ended(invokeDesktopChannel("tessary.setVisible", { visible: isReady }));
      setPicture(undefined);
      return;
    }
    let isOver = false;
    async function giveWay() {
      // The picture must be taken before the view is hidden.
      const taken = await invokeDesktopChannel("tessary.capture").catch(() => null);
      if (taken && !isOver) {
        const image = new Image();
        image.src = taken;
        await Promise.race([ended(image.decode()), new Promise((pass) => setTimeout(pass, DECODING_MS))]);
      }
      if (isOver) return;
      setPicture(taken ?? undefined);
      await ended(invokeDesktopChannel("tessary.setVisible", { visible: false }));
    }
    void giveWay();
    return () => {
      isOver = true;
    };
  }, [isReady, isCovered]);
  return picture;
}

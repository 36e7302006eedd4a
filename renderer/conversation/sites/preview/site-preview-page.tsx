import { useLocation, useNavigate, useParams } from "react-router";
import { create } from "zustand";
import { CommandProvider } from "../../../ui-kit/index.ts";
import { PATHS } from "../../base/index.ts";
import { usePreviewFullscreenMarker } from "../../panel/index.ts";
import { t } from "../texts.ts";
import { SitePreviewWorkspace } from "./site-preview-workspace.tsx";

/** Closing depends on nothing. */
const useIdle = create(() => null);

/** One site, with all of the window to itself. */
export function SitePreviewPage() {
  const { appId = "" } = useParams();
  const { key } = useLocation();
  const navigate = useNavigate();
  usePreviewFullscreenMarker(true);
  // The first page of a window has nothing behind it.
  const close = () => (key === "default" ? navigate(PATHS.sites) : navigate(-1));
  return (
    <CommandProvider
      source={useIdle}
      commands={[{ id: "site.close", label: t.exitFullScreen, keys: ["Escape"], run: close }]}
    >
      <SitePreviewWorkspace appId={appId} isFullScreen onClose={close} />
    </CommandProvider>
  );
}

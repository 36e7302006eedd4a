import { useLocation, useNavigate, useParams } from "react-router";
import { create } from "zustand";
import { CommandProvider } from "../../../ui-kit/index.ts";
import { PATHS } from "../../base/index.ts";
import { usePreviewFullscreenMarker } from "../../panel/index.ts";
import { t } from "../texts.ts";
import { SitePreviewWorkspace } from "./site-preview-workspace.tsx";

/** The commands on this page depend on no state. */
const useIdle = create(() => null);

/** Shows a site in the whole window. */
export function SitePreviewPage() {
  const { appId = "" } = useParams();
  const { key } = useLocation();
  const navigate = useNavigate();
  usePreviewFullscreenMarker(true);
  // If this is the first page of its window, there is no page to go back to.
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

import { type ReactNode, useEffect } from "react";
import { UiRoot } from "../../ui-kit/index.ts";
import { loadDistributionPolicy } from "../backend-access/index.ts";
import { wireDesktop } from "./desktop-wiring.ts";
import { RouteErrorBoundary } from "./error-screens.tsx";

const FILE_TYPES = ["Files", "application/x-moz-file", "public.file-url"];

/** Wraps every screen, whether or not somebody is signed in. */
export function PageRoot({ children }: { readonly children: ReactNode }) {
  useEffect(loadDistributionPolicy, []);
  useEffect(wireDesktop, []);
  useEffect(refuseStrayDrops, []);
  return (
    <UiRoot toastPlace="top-right">
      <RouteErrorBoundary>{children}</RouteErrorBoundary>
    </UiRoot>
  );
}

function refuse(event: DragEvent): void {
  const { dataTransfer } = event;
  if (event.defaultPrevented || !dataTransfer) return;
  if (dataTransfer.files.length === 0 && !dataTransfer.types.some((type) => FILE_TYPES.includes(type))) return;
  event.preventDefault();
  dataTransfer.dropEffect = "none";
}

/** Ignores files that are dropped where nothing accepts them. The browser would open them in place of the page. */
function refuseStrayDrops(): () => void {
  window.addEventListener("dragover", refuse);
  window.addEventListener("drop", refuse);
  return () => {
    window.removeEventListener("dragover", refuse);
    window.removeEventListener("drop", refuse);
  };
}

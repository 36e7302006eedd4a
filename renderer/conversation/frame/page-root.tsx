import { type ReactNode, useEffect } from "react";
import { UiRoot } from "../../ui-kit/index.ts";
import { loadDistributionPolicy } from "../backend-access/index.ts";
import { wireDesktop } from "./desktop-wiring.ts";
import { RouteErrorBoundary } from "./error-screens.tsx";
import { refuseStrayDrops } from "./stray-drops.ts";

/** Stands around every screen, signed in or not. */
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

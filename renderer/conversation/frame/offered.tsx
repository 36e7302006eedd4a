import { Navigate, Outlet } from "react-router";
import type { CloudFeature } from "../../../shared/conversation/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { PATHS } from "../base/index.ts";

/** Wraps the screens of an optional feature. In editions without it, their addresses lead to the home screen. */
export function Offered({ feature }: { readonly feature: CloudFeature }) {
  return useOffers(feature) ? <Outlet /> : <Navigate to={PATHS.home} replace />;
}

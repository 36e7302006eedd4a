import { Navigate, Outlet } from "react-router";
import type { CloudFeature } from "../../../shared/conversation/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { PATHS } from "../base/index.ts";

/** Stands around the screens of a feature. In editions without it, their addresses lead home. */
export function Offered({ feature }: { readonly feature: CloudFeature }) {
  return useOffers(feature) ? <Outlet /> : <Navigate to={PATHS.home} replace />;
}

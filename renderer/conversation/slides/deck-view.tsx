import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { SurfaceOpening, SurfaceView } from "../surfaces/index.ts";
import { slides } from "./surface-control.ts";
import { t } from "./texts.ts";

export function DeckView({ surface }: { readonly surface: SurfaceSnapshot }) {
  return <SurfaceView client={slides} surface={surface} icon="fileSlides" opening={<Opening />} canSaveCopy />;
}

export function Opening() {
  return <SurfaceOpening>{t.opening()}</SurfaceOpening>;
}

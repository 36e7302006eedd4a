import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { fileIconForName } from "../../rich-content/index.ts";
import { type DocumentEditors, SurfaceOpening, SurfaceView } from "../surfaces/index.ts";
import { closeSurface } from "./closing.ts";
import { placeOfSurface, useAttempts, workbooks } from "./editors.ts";
import { t } from "./texts.ts";

function View({ surface }: { readonly surface: SurfaceSnapshot }) {
  const opening = <SurfaceOpening>{t.opening()}</SurfaceOpening>;
  return <SurfaceView client={workbooks} surface={surface} icon="fileSheet" opening={opening} />;
}

export const workbookEditors: DocumentEditors = {
  kind: "xlsx",
  client: workbooks,
  icon: <img src={fileIconForName(".xlsx")} alt="" width={16} height={16} />,
  View,
  isOpening: () => Object.values(useAttempts.getState()).some((attempt) => attempt?.status === "opening"),
  onOpenings: useAttempts.subscribe,
  threadOf: (surfaceId) => placeOfSurface(surfaceId)?.threadId,
  close: closeSurface,
};

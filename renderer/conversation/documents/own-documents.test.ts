import { createMemoryRouter } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import type { SurfaceHostSnapshot, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { followRouter, navigateTo, PATHS, usePath } from "../base/index.ts";
import { workbookEditors } from "../workbooks/index.ts";
import { followOwnDocuments } from "./own-documents.ts";

const surface = (surfaceId: string): SurfaceSnapshot => ({
  surfaceId,
  surfaceEpoch: 1,
  title: `${surfaceId}.xlsx`,
  path: `/${surfaceId}.xlsx`,
  dirty: true,
  lifecycle: "ready-hidden",
  visibility: "hidden",
  pendingClose: null,
});

test("recovered work is shown, unless the person has opened another page meanwhile", async () => {
  let hear: (event: DesktopEvent<"document-recovery">) => void = () => {};
  const subscribe = (type: string, handler: typeof hear) => {
    if (type === "document-recovery") hear = handler;
    return () => {};
  };
  vi.stubGlobal("quorvelDesktop", { subscribe });
  onTestFinished(() => void vi.unstubAllGlobals());
  followRouter(createMemoryRouter([{ path: "*", element: null }]));
  const show = (...ids: string[]) => {
    const host: SurfaceHostSnapshot = {
      host: "main",
      rendererEpoch: "1",
      suspended: false,
      surfaces: ids.map(surface),
    };
    workbookEditors.client.useHost.setState(host, true);
  };
  onTestFinished(followOwnDocuments());
  show();
  const goTo = async (path: string) => {
    navigateTo(path);
    await expect.poll(usePath.getState).toBe(path);
  };
  const restore = { type: "document-recovery", kind: "xlsx", isUnderWay: true } as const;

  hear(restore);
  show("waited-for");
  await expect.poll(usePath.getState).toBe(PATHS.ownDocuments);

  await goTo(PATHS.home);
  hear(restore);
  await goTo("/thread/a");
  show("waited-for", "late");
  await new Promise((resolve) => setTimeout(resolve));
  expect(usePath.getState()).toBe("/thread/a");

  // A document that opens by itself later is shown again.
  show("waited-for", "late", "double-clicked");
  await expect.poll(usePath.getState).toBe(PATHS.ownDocuments);
});

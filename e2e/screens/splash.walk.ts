import { type Home, resizeWindow, startToSplash } from "../driver/index.ts";
import type { Walk } from "./camera.ts";

/** These services never respond, so the splash page stays visible. */
const NO_SERVICES = { QUORVEL_DESKTOP_DEV_FRONTEND_URL: "https://127.0.0.1:2/" };

const screens = (home: Home) => ({
  loading: { env: NO_SERVICES, shows: "加载中" },
  failure: { env: { ...NO_SERVICES, QUORVEL_PPTX_SURFACE_NONCE: "short" }, shows: "错误码" },
  guidance: {
    // Any failure has this effect if its message contains this code.
    env: {
      QUORVEL_PPTX_WALKING_SKELETON_FIXTURE: home.path("ORLET_PELLIX_NOT_INSTALLED.pptx"),
      QUORVEL_PELLIX_DOWNLOAD_URL: "https://example.com/pellix",
    },
    shows: "请前往官网下载",
  },
});

export const walk: Walk = async (home, camera) => {
  for (const [name, { env, shows }] of Object.entries(screens(home))) {
    const app = await startToSplash(home, { env });
    await app.logged("splash shown");
    await resizeWindow(app.window, 1440, 900);
    await app.page.getByText(shows).waitFor();
    await camera.take(app, name);
    await app.quit();
  }
};

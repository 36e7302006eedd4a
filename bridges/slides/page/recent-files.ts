/** The page may only open files by their path that were in the latest list of recent files, and each of them once. */
import type { PublicCalls } from "../../../pptx-runtime/contract/index.ts";
import { invokePublicApi } from "../editing/public-calls.ts";
import { invokeInternalBridge, notifyHost } from "../link/internal-calls.ts";
import type { Bridge } from "../link/state.ts";

const operation = "open-pptx";

export function createRecentFiles(bridge: Bridge): Pick<PublicCalls, "getRecentFiles" | "openPptxPath"> {
  const recentPathGrants = new Map<string, string>();
  return {
    async getRecentFiles() {
      const paths = await invokePublicApi(bridge, "getRecentFiles", []);
      recentPathGrants.clear();
      for (const alias of paths) {
        const { grant } = await invokeInternalBridge(bridge, "registerPublicPathAlias", { alias, operation });
        recentPathGrants.set(alias, grant);
      }
      return paths;
    },
    async openPptxPath(path, fitWidthPx) {
      if (typeof path !== "string") throw new TypeError("PPTX path must be a string");
      const grant = recentPathGrants.get(path);
      recentPathGrants.delete(path);
      if (grant === undefined) throw new Error("The PPTX path was not granted by getRecentFiles");
      const { consumed } = await invokeInternalBridge(bridge, "consumePathAlias", { grant, operation });
      if (!consumed) {
        notifyHost(bridge, "revokeResourceGrant", { grant });
        throw new Error("The PPTX path grant is invalid, expired, or already consumed");
      }
      return invokePublicApi(bridge, "openPptxPath", [path, fitWidthPx]);
    },
  };
}

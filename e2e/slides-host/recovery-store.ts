import { join } from "node:path";
import type { Home } from "../driver/index.ts";

export function storeIn(home: Home): string {
  return join(home.userData, "pptx-recovery-v3");
}

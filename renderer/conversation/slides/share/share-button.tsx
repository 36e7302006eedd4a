/** Sharing the presentation in front, where the edition offers it. */
import { showDialog } from "../../../ui-kit/index.ts";
import { useDistributionPolicy } from "../../backend-access/index.ts";
import { HeaderButton } from "../../panel/index.ts";
import type { Shared } from "./share-dialog.tsx";
import { t } from "./texts.ts";

export function ShareButton(shared: Shared) {
  const isOffered = useDistributionPolicy(({ policy }) => policy.features.onlineShares);
  if (!isOffered) return null;
  async function open() {
    const { ShareDialog } = await import("./share-dialog.tsx");
    showDialog((close) => <ShareDialog {...shared} close={close} />);
  }
  return <HeaderButton icon="share" label={t.share()} onClick={open} />;
}

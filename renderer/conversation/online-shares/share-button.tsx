/** Publishes the presentation that is shown in the panel, in editions that offer that. */
import { fileNameOf } from "../../../shared/index.ts";
import { showDialog } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { fileIconOf } from "../file-face/index.ts";
import { HeaderButton } from "../panel/index.ts";
import styles from "./share.module.css";
import { t } from "./texts.ts";

export function ShareButton({ threadId, path }: { readonly threadId: string; readonly path: string }) {
  if (!useOffers("onlineShares")) return null;
  async function open() {
    const { ShareDialog } = await import("./share-dialog.tsx");
    const name = fileNameOf(path);
    const request = { threadId, artifactPaths: [path] };
    const subject = <ShareFileCard name={name} />;
    showDialog((close) => (
      <ShareDialog request={request} name={name} intro={t.introToFile()} subject={subject} close={close} />
    ));
  }
  return <HeaderButton icon="share" label={t.share()} onClick={open} />;
}

function ShareFileCard({ name }: { readonly name: string }) {
  return (
    <div className={styles.file}>
      <img src={fileIconOf(name)} alt="" width={24} height={24} />
      <span title={name}>{name}</span>
    </div>
  );
}

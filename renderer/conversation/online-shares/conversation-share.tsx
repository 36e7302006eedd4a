/** Publishes picked messages and their files as a web page in the cloud. */
import { useState } from "react";
import { fileNameOf } from "../../../shared/index.ts";
import { Checkbox, Dialog, Field, TextInput } from "../../ui-kit/index.ts";
import styles from "./share.module.css";
import type { ShareRequest } from "./share-client.ts";
import { ShareDialog } from "./share-dialog.tsx";
import { t } from "./texts.ts";

export interface ConversationShareProps {
  readonly threadId: string;
  readonly messageIds: readonly string[];
  /** The paths of the files that were delivered with these messages. */
  readonly paths: readonly string[];
  readonly title: string;
  readonly close: () => void;
}

export function ConversationShare({ threadId, messageIds, paths, title, close }: ConversationShareProps) {
  const [request, setRequest] = useState<ShareRequest>();
  const [name, setName] = useState(title);
  const [left, setLeft] = useState<readonly string[]>([]);
  const intro = t.introToMessages({ n: messageIds.length });
  const displayName = name.trim() || title;
  if (request) return <ShareDialog request={request} name={displayName} intro={intro} close={close} />;

  const artifactPaths = paths.filter((path) => !left.includes(path));
  return (
    <Dialog
      title={t.share()}
      description={intro}
      width={520}
      onClose={close}
      onSubmit={() => setRequest({ threadId, messageIds, artifactPaths, displayName })}
      submitLabel={t.create()}
    >
      <Field label={t.title()}>
        <TextInput value={name} onValueChange={setName} maxLength={100} />
      </Field>
      {paths.length > 0 && (
        <Field label={t.files()}>
          <div className={styles.files}>
            {paths.map((path) => (
              <Checkbox
                key={path}
                label={fileNameOf(path)}
                checked={!left.includes(path)}
                onChange={(checked) => setLeft(checked ? left.filter((one) => one !== path) : [...left, path])}
              />
            ))}
          </div>
        </Field>
      )}
    </Dialog>
  );
}

/** The limits that hold for agents whatever they are told, with links to further explanations. */
import { Dialog, Icon, showDialog } from "../../../ui-kit/index.ts";
import styles from "./security.module.css";
import { t } from "./texts.ts";

const SANDBOX_ITEMS = [
  { id: "file", title: t.file, description: t.fileText },
  { id: "tool", title: t.tool, description: t.toolText },
  { id: "network", title: t.network, description: t.networkText },
] as const;

interface ExpandButtonProps {
  readonly testId: string;
  readonly onClick: () => void;
}

function ExpandButton({ testId, onClick }: ExpandButtonProps) {
  return (
    <button
      type="button"
      aria-label={t.expand()}
      title={t.expand()}
      className={styles.expand}
      data-testid={testId}
      onClick={onClick}
    >
      <Icon name="chevronRight" data-testid={`${testId}-icon`} />
    </button>
  );
}

interface SandboxItemListProps {
  readonly openFileSafety: () => void;
  readonly openToolSafety: () => void;
  readonly openNetworkSafety: () => void;
}

function SandboxItemList({ openFileSafety, openToolSafety, openNetworkSafety }: SandboxItemListProps) {
  const open = { file: openFileSafety, tool: openToolSafety, network: openNetworkSafety };
  return SANDBOX_ITEMS.map(({ id, title, description }, at) => (
    <div key={id} className={styles.sandboxItem} data-testid={`security-center-sandbox-item-${at + 1}`}>
      <div>
        <span>{title()}</span>
        <small title={description()}>{description()}</small>
      </div>
      <ExpandButton testId={`security-center-sandbox-expand-${at + 1}`} onClick={open[id]} />
    </div>
  ));
}

function showFacts(title: string, facts: string): void {
  void showDialog((close) => (
    <Dialog title={title} width={480} closesOnBackdrop onClose={close}>
      <ul className={styles.facts}>
        {facts.split("\n").map((fact) => (
          <li key={fact}>{fact}</li>
        ))}
      </ul>
    </Dialog>
  ));
}

export function SandboxItems() {
  return (
    <SandboxItemList
      openFileSafety={() => showFacts(t.file(), t.fileFacts())}
      openToolSafety={() => showFacts(t.tool(), t.toolFacts())}
      openNetworkSafety={() => showFacts(t.network(), t.networkFacts())}
    />
  );
}

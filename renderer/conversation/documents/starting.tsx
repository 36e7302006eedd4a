/** Buttons for a new presentation, a new workbook, or an existing file. None of these needs a model. */
import { useState } from "react";
import { Button } from "../../ui-kit/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

type Start = "pptx" | "xlsx" | "open";

/** Lets the person pick a file. One that no editor can open is attached to a new conversation. */
async function open(): Promise<void> {
  const picked = await invokeDesktopChannel("documents.open");
  if (typeof picked === "boolean") return;
  const file = new File([Uint8Array.from(picked.content)], picked.name);
  setPendingChatInsert({ threadId: NEW_THREAD, text: "", files: [file] });
  navigateTo(PATHS.home);
}

/** Starts a document. The page shows it by itself as soon as it is there. */
function start(what: Start): Promise<unknown> {
  const started = what === "open" ? open() : invokeDesktopChannel("documents.create", { kind: what });
  return started.catch((error) =>
    reportErrorToast(error, { fallbackTitle: what === "open" ? t.notOpened() : t.notMade() }),
  );
}

export function StartDocuments() {
  const [running, setRunning] = useState<Start>();
  async function run(what: Start) {
    setRunning(what);
    await start(what);
    setRunning(undefined);
  }
  const button = (what: Start) => ({
    loading: running === what,
    disabled: running !== undefined && running !== what,
    onClick: () => run(what),
  });
  return (
    <>
      <Button icon="fileSlides" {...button("pptx")}>
        {t.newDeck()}
      </Button>
      <Button icon="fileSheet" {...button("xlsx")}>
        {t.newWorkbook()}
      </Button>
      <Button icon="open" {...button("open")}>
        {t.open()}
      </Button>
    </>
  );
}

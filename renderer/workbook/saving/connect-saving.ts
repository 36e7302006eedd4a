/** Starts the automatic parts of saving, which run as long as the window exists. */
import { writeTypedText } from "../grid/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import { recordGridChanges } from "../recording/index.ts";
import { setRefusal } from "../view/index.ts";
import { writeRecoveryCopies } from "./recovery-copies.ts";
import { answerRecoveryPrompts } from "./recovery-prompt.tsx";
import { answerResidentClose } from "./resident-close.ts";
import { notifyPendingEditCount } from "./save-state.ts";
import { reportChanges, type SavingHost, saveWorkbook } from "./saving.ts";

/** The delay before changes are reported to the host, which needn't know of every key press. */
const QUIET_MS = 300;

/** Called when the grid has been created. Returns a function that stops everything. */
export function connectSaving(host: SavingHost): () => void {
  const bridge = window.workbookHost;
  const { view, setPendingEdits } = host;
  const runtime = view.gridRef.current;
  if (!runtime) return () => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const copies = writeRecoveryCopies(view, bridge);
  const recording = recordGridChanges(runtime, {
    lazyWorkbookRef: view.lazyWorkbookRef,
    onRefused: setRefusal,
    onChange({ editJournal }) {
      copies.noteChange();
      setPendingEdits(countPendingEdits(editJournal));
      clearTimeout(timer);
      timer = setTimeout(() => notifyPendingEditCount(view, bridge), QUIET_MS);
    },
  });
  const ends = [
    answerResidentClose(view, bridge),
    copies.end,
    answerRecoveryPrompts(bridge),
    bridge.onChangesRequest(() => reportChanges(view, bridge)),
    bridge.onCloseSaveRequest(async (staysOpen) => {
      const keepTyped = async () => {
        // If the window stays open, people can still confirm or cancel the text that they are typing.
        if (!staysOpen) await writeTypedText(runtime);
        return true;
      };
      bridge.reportCloseSaveResult(await saveWorkbook(host, "save", bridge, keepTyped));
    }),
  ];
  return () => {
    clearTimeout(timer);
    recording.dispose();
    for (const end of ends) end();
  };
}

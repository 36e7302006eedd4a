import type { ReactNode } from "react";
import { CommandProvider, Ribbon, wordsFor } from "../../ui-kit/index.ts";
import { FILE_MENU, QUICK_COMMANDS } from "./commands/files.ts";
import { GridContextMenu } from "./context-menu.tsx";
import { COMMANDS, TABS } from "./layout.ts";
import { ribbonStore, useRibbon } from "./state.ts";
import styles from "./workbook-ribbon.module.css";

interface WorkbookRibbonProps {
  /** Shown at the right end of the tabs. */
  readonly trailing?: ReactNode;
}

function report(error: unknown): void {
  ribbonStore.getState().host?.commandContext().setMessage(wordsFor(error));
}

/** The ribbon. Most of its keys are handled in `keys/`, since the grid receives them before `CommandProvider`. */
export function WorkbookRibbon({ trailing }: WorkbookRibbonProps) {
  const look = useRibbon((state) => state.ribbonLook);
  return (
    <CommandProvider source={ribbonStore} commands={COMMANDS} onError={report}>
      <Ribbon
        tabs={TABS}
        fileMenu={FILE_MENU}
        quickCommands={QUICK_COMMANDS}
        trailing={trailing}
        activeTab={useRibbon((state) => state.ribbonTab)}
        onTabChange={(ribbonTab) =>
          ribbonStore.setState({ ribbonTab, ...(look === "hidden" && { ribbonLook: "full" as const }) })
        }
        className={look === "full" ? undefined : styles[look]}
      />
      <GridContextMenu />
    </CommandProvider>
  );
}

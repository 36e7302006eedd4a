/** The editor's screen: the ribbon on top, the strip, the stage with its notes and a pane, the status bar below. */
import { CommandProvider, Ribbon } from "../../ui-kit/index.ts";
import { AiButton } from "../ai/index.ts";
import { editor, reportFailure, showReason, useEditor } from "../editor/index.ts";
import { newBlank } from "../files/opening.ts";
import { Notes } from "../notes/notes.tsx";
import { RecordingBar } from "../pictures/index.ts";
import { SlideShow } from "../show/index.ts";
import { StageArea } from "../stage/index.ts";
import { OpenErrorScreen } from "../start/error-screens.tsx";
import { Strip } from "../strip/index.ts";
import { FindBar } from "../text/index.ts";
import { AiEditingOverlay } from "./ai-editing-overlay.tsx";
import styles from "./frame.module.css";
import { COMMANDS, FILE_MENU, QUICK_COMMANDS, TABS } from "./layout.ts";
import { OpenPane } from "./panes.tsx";
import { EditorStatusBar } from "./status-bar.tsx";

export function Editor() {
  const hasDocument = useEditor((state) => state.documentKey > 0);
  const startBlank = () => Promise.resolve(newBlank.run(editor.getState())).catch(reportFailure);
  if (!hasDocument) return <OpenErrorScreen onNewBlank={startBlank} />;
  return (
    <CommandProvider source={editor} commands={COMMANDS} onError={reportFailure} onUnavailable={showReason}>
      <div className={styles.editor}>
        <EditorRibbon />
        <Workspace />
        <EditorStatusBar />
      </div>
      <SlideShow />
    </CommandProvider>
  );
}

function EditorRibbon() {
  return (
    <Ribbon
      tabs={TABS}
      fileMenu={FILE_MENU}
      quickCommands={QUICK_COMMANDS}
      trailing={<AiButton />}
      activeTab={useEditor((state) => state.ribbonTab)}
      onTabChange={(ribbonTab) => editor.setState({ ribbonTab })}
    />
  );
}

function Workspace() {
  return (
    <main className={styles.workspace}>
      <Strip />
      <div className={styles.middle}>
        <div className={styles.stage}>
          <StageArea />
          <FindBar />
          <AiEditingOverlay />
          <RecordingBar />
        </div>
        <Notes />
      </div>
      <OpenPane />
    </main>
  );
}

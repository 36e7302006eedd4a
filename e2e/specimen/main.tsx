/** All widgets of the UI kit on one page, for testing them. This isn't a part of the product. */
import { useState } from "react";
import { createRoot } from "react-dom/client";
import * as kit from "../../renderer/ui-kit/index.ts";
import styles from "./specimen.module.css";
import { action, useSpecimen } from "./state.ts";
import { contextMenu, fileMenu, quickCommands, tabs } from "./tabs.tsx";
import { FormatPane, Widgets } from "./widgets.tsx";

const commands = kit.commandsOf(tabs, fileMenu, contextMenu);
const startTheme = kit.restoreTheme();

function Themes() {
  const [theme, setTheme] = useState(startTheme);
  function choose(next: kit.Theme) {
    kit.chooseTheme(next);
    setTheme(next);
  }
  return (
    <kit.SegmentedControl
      label="主题"
      value={theme}
      items={kit.THEMES.map((value) => ({ value, label: value }))}
      onChange={choose}
    />
  );
}

function Done() {
  return <output data-testid="done">{useSpecimen((state) => state.done).join(", ")}</output>;
}

function Specimen() {
  const [paneWidth, setPaneWidth] = useState(300);
  const [zoom, setZoom] = useState(100);
  const [point, setPoint] = useState<{ x: number; y: number }>();
  return (
    <div className={styles.page}>
      <kit.Ribbon tabs={tabs} fileMenu={fileMenu} quickCommands={quickCommands} trailing={<Themes />} />
      <main className={styles.middle}>
        <div className={styles.stage}>
          <kit.ContextMenu items={contextMenu} className={styles.card}>
            <h1 className={styles.title}>第三季度经营回顾</h1>
            <div contentEditable suppressContentEditableWarning data-testid="text">
              Revenue grew by a fifth
            </div>
          </kit.ContextMenu>
          <Widgets />
          <kit.Button variant="link" onClick={(event) => setPoint({ x: event.clientX, y: event.clientY })}>
            在此处打开菜单
          </kit.Button>
          {point && <kit.MenuAt point={point} items={contextMenu} onClose={() => setPoint(undefined)} />}
        </div>
        <kit.Splitter label="窗格宽度" pane="right" value={paneWidth} min={240} max={480} onChange={setPaneWidth} />
        <FormatPane width={paneWidth} />
      </main>
      <kit.StatusBar
        trailing={
          <>
            <kit.Slider label="缩放" min={10} max={400} value={zoom} onChange={setZoom} />
            {zoom}%<kit.CommandButton command={action("fit", "适应窗口")} size="icon" />
          </>
        }
      >
        <span>第 3 页，共 12 页</span>
        <Done />
      </kit.StatusBar>
    </div>
  );
}

createRoot(document.getElementById("root") ?? document.body).render(
  <kit.UiRoot>
    <kit.CommandProvider source={useSpecimen} commands={commands}>
      <Specimen />
    </kit.CommandProvider>
  </kit.UiRoot>,
);

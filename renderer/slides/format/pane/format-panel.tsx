/** The format pane. It shows what the first of the selected elements has, and changes them all. */
import { useStore } from "zustand";
import { defineMessages, EmptyState, SidePane, Tabs } from "../../../ui-kit/index.ts";
import { closePane, hasSelection, selectedNodes, useEditor } from "../../editor/index.ts";
import { paneState } from "../pane-state.ts";
import { hasText, isFillable, isFormattable, isPicture, targetsOf } from "../targets.ts";
import { t as shared } from "../texts.ts";
import { EffectSections } from "./effect-sections.tsx";
import { optionsOf } from "./fields.tsx";
import { FillSection } from "./fill-section.tsx";
import { FrameSections } from "./frame-sections.tsx";
import { LineSection } from "./line-section.tsx";
import { TextBoxSection } from "./text-box-section.tsx";

const t = defineMessages({
  shape: ["设置形状格式", "Format Shape"],
  picture: ["设置图片格式", "Format Picture"],
  paint: ["填充与线条", "Fill & Line"],
  layout: ["大小与属性", "Size & Layout"],
  nothing: ["选择幻灯片上的对象以设置格式", "Select something on the slide to format it"],
});

const PAGES = { paint: t.paint, effects: shared.effects, layout: t.layout };

/** The pane's pages. Only those that have something for the selection are offered. */
function Pages() {
  const inMaster = useEditor((state) => state.master !== null);
  const node = useEditor((state) => targetsOf(state, isFormattable)[0]);
  const fill = useEditor((state) => targetsOf(state, isFillable)[0]?.fill);
  const text = useEditor((state) => targetsOf(state, hasText)[0]?.text);
  const offered = { paint: node, effects: node && !inMaster, layout: true };
  const wanted = useStore(paneState, (state) => state.page);
  const page = offered[wanted] ? wanted : "layout";
  return (
    <Tabs
      items={optionsOf(PAGES).filter(({ value }) => offered[value])}
      value={page}
      onChange={(next) => paneState.setState({ page: next })}
    >
      <div>
        {page === "paint" && fill && <FillSection fill={fill} inMaster={inMaster} />}
        {page === "paint" && <LineSection stroke={node?.stroke} inMaster={inMaster} />}
        {page === "effects" && node && <EffectSections node={node} />}
        {page === "layout" && <FrameSections />}
        {page === "layout" && text && !inMaster && <TextBoxSection text={text} />}
      </div>
    </Tabs>
  );
}

export function FormatPanel() {
  const isEmpty = !useEditor(hasSelection);
  const onlyPictures = useEditor((state) => selectedNodes(state).every(isPicture));
  return (
    <SidePane title={onlyPictures && !isEmpty ? t.picture() : t.shape()} onClose={closePane}>
      {isEmpty ? <EmptyState title={t.nothing()} /> : <Pages />}
    </SidePane>
  );
}

import {
  ColorPicker,
  Combobox,
  confirm,
  Icon,
  type MenuItems,
  type PopupContent,
  type RibbonTab,
} from "../../renderer/ui-kit/index.ts";
import styles from "./specimen.module.css";
import { action, note, type State, toggle, useSpecimen } from "./state.ts";

const optionsOf = (values: string[]) => values.map((value) => ({ value, label: value }));
const FONTS = optionsOf(["Arial", "Calibri", "Cambria", "Georgia", "等线", "宋体", "微软雅黑"]);
const SIZES = optionsOf(["12", "14", "18", "24", "180"]);
const SHAPES = [
  "rectangle",
  "ellipse",
  "triangle",
  "diamond",
  "line",
  "arrow",
  "connector",
  "freeform",
  "star",
  "heart",
  "cloud",
  "comment",
] as const;
const STYLES = ["#1F2F4D", "#0B62DB", "#187A3C", "#9A5B00", "#C62828", "#7238C9"];

function FontBoxes() {
  const { font, size } = useSpecimen();
  return (
    <>
      <Combobox label="字体" width={132} value={font} options={FONTS} onChange={(font) => note(font, { font })} />
      <Combobox label="字号" width={56} value={size} options={SIZES} onChange={(size) => note(size, { size })} />
    </>
  );
}

const FontColors: PopupContent = ({ close }) => (
  <ColorPicker
    value={useSpecimen((state) => state.color)}
    onPick={({ color }) => {
      close();
      note(color, { color });
    }}
  />
);

const cut = action("cut", "剪切", { keys: ["Mod+X"] });
const copy = action("copy", "复制", { keys: ["Mod+C"] });
const paste = action("paste", "粘贴", { keys: ["Mod+V"] });
const save = action("save", "保存", { keys: ["Mod+S"] });
const order = [action("bringToFront", "置于顶层"), action("sendToBack", "置于底层")];

export const quickCommands = [
  save,
  action("undo", "撤销"),
  action("redo", "重做", { enabled: () => false, whyUnavailable: "没有可以重做的操作" }),
];
export const fileMenu: MenuItems<State> = [
  action("open", "打开…", { keys: ["Mod+O"] }),
  save,
  action("close", "关闭", { run: () => confirm({ title: "关闭这份文件？" }) }),
  "separator",
  action("print", "打印…", { run: () => Promise.reject(new Error("找不到打印机")) }),
];
export const contextMenu: MenuItems<State> = [
  cut,
  copy,
  paste,
  "separator",
  { kind: "submenu", label: "叠放次序", icon: "layers", items: order },
  action("group", "组合", { enabled: () => false }),
  "separator",
  action("delete", "删除", { keys: ["Delete"], danger: true }),
];

export const tabs: RibbonTab<State>[] = [
  {
    id: "home",
    label: "开始",
    groups: [
      {
        id: "clipboard",
        label: "剪贴板",
        icon: "paste",
        items: [
          { kind: "split", command: paste, items: [paste, action("font", "只粘贴文本")] },
          { kind: "stack", items: [cut, copy, toggle("formatPainter", "格式刷")] },
        ],
      },
      {
        id: "slides",
        label: "幻灯片",
        icon: "slide",
        items: [action("newSlide", "新建幻灯片"), toggle("table", "表格")],
      },
      {
        id: "font",
        label: "字体",
        icon: "font",
        launcher: action("options", "字体设置"),
        items: [
          {
            kind: "rows",
            rows: [
              [
                { kind: "custom", component: FontBoxes },
                action("fontLarger", "增大字号"),
                action("fontSmaller", "减小字号"),
              ],
              [
                toggle("bold", "加粗", ["Mod+B"]),
                toggle("italic", "倾斜"),
                toggle("underline", "下划线"),
                toggle("strikethrough", "删除线"),
                toggle("superscript", "上标"),
                "separator",
                {
                  kind: "split",
                  command: action("fontColor", "字体颜色"),
                  swatch: (state) => state.color,
                  popup: FontColors,
                },
                action("clearFormatting", "清除格式"),
              ],
            ],
          },
        ],
      },
      {
        id: "paragraph",
        label: "段落",
        icon: "paragraph",
        items: [
          {
            kind: "rows",
            rows: [
              [
                toggle("bullets", "项目符号"),
                toggle("numbering", "编号"),
                action("outdent", "减少缩进"),
                action("indent", "增加缩进"),
              ],
              [
                toggle("alignLeft", "左对齐"),
                toggle("alignCenter", "居中"),
                toggle("alignRight", "右对齐"),
                toggle("alignJustify", "两端对齐"),
              ],
            ],
          },
        ],
      },
      {
        id: "drawing",
        label: "绘图",
        icon: "shapes",
        items: [
          {
            kind: "gallery",
            label: "形状",
            icon: "shapes",
            columns: 6,
            itemWidth: 28,
            itemHeight: 28,
            pick: (id) => note(id),
            footer: [action("pen", "自由绘制")],
            sections: () => [
              {
                title: "基本形状",
                items: SHAPES.map((id) => ({ id, label: id, preview: <Icon name={id} size={20} /> })),
              },
            ],
          },
          {
            kind: "menu",
            label: "排列",
            icon: "layers",
            items: [{ kind: "heading", label: "叠放次序" }, ...order, "separator", toggle("snap", "对齐网格")],
          },
          {
            kind: "gallery",
            label: "样式",
            icon: "palette",
            inline: 4,
            columns: 3,
            itemWidth: 72,
            itemHeight: 60,
            selected: (state) => state.style,
            pick: (style) => note(`style ${style}`, { style }),
            sections: () => [
              {
                items: STYLES.map((background, index) => ({
                  id: `${index}`,
                  label: `样式 ${index + 1}`,
                  preview: (
                    <span className={styles.sample} style={{ background }}>
                      Aa
                    </span>
                  ),
                })),
              },
            ],
          },
        ],
      },
      {
        id: "editing",
        label: "编辑",
        icon: "search",
        items: [
          { kind: "stack", items: [action("search", "查找"), action("replace", "替换"), action("select", "选择")] },
        ],
      },
    ],
  },
  {
    id: "insert",
    label: "插入",
    groups: [
      {
        id: "media",
        label: "媒体",
        icon: "image",
        items: [action("image", "图片"), action("chart", "图表"), action("video", "视频")],
      },
    ],
  },
  {
    id: "table",
    label: "表格工具",
    when: ({ on }) => on.includes("table"),
    groups: [{ id: "cells", label: "合并", icon: "table", items: [action("mergeCells", "合并单元格")] }],
  },
];

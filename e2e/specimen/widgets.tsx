import { useEffect, useState } from "react";
import * as kit from "../../renderer/ui-kit/index.ts";
import styles from "./specimen.module.css";
import { note } from "./state.ts";

const SIZES = [
  { value: "wide", label: "宽屏 16:9" },
  { value: "a4", label: "A4 纸张", disabled: true },
  { value: "standard", label: "标准 4:3" },
];
const FILES = [
  { name: "第三季度经营回顾.pptx", size: "4.2 MB" },
  { name: "年度预算.xlsx", size: "860 KB" },
];
const COLUMNS: kit.Column<(typeof FILES)[number]>[] = [
  { id: "name", header: "名称", cell: (file) => file.name },
  { id: "size", header: "大小", align: "end", cell: (file) => file.size },
];
const PICTURES = [
  "/icons/files-ppt.svg",
  "/icons/files-xlsx.svg",
  "/icons/files-pdf.svg",
  "/avatars/ombrelvarn.png",
  "/icons/creative-poster/pixel-art.jpg",
  "/images/Lumaro.svg",
];

function PageSetup({ close }: { readonly close: () => void }) {
  const [size, setSize] = useState("wide");
  const [first, setFirst] = useState(1);
  async function reset() {
    if (await kit.confirm({ title: "恢复默认大小？" })) setSize("wide");
  }
  function submit() {
    note(`${size} ${first}`);
    close();
  }
  return (
    <kit.Dialog
      title="页面设置"
      description="更改将应用于全部幻灯片。"
      onClose={close}
      onSubmit={submit}
      footer={
        <kit.Button variant="ghost" onClick={reset}>
          恢复默认
        </kit.Button>
      }
    >
      <kit.Field label="幻灯片大小">
        <kit.Select value={size} options={SIZES} onChange={setSize} />
      </kit.Field>
      <kit.Field label="起始编号" hint="0 到 99">
        <kit.NumberField value={first} min={0} max={99} onChange={setFirst} />
      </kit.Field>
      <kit.Popover label="更多" trigger={<kit.Button>更多</kit.Button>}>
        <kit.Button disabled={first === 0} onClick={() => setFirst(0)}>
          从零开始
        </kit.Button>
      </kit.Popover>
    </kit.Dialog>
  );
}

/** Throws when it is closed, when there is no component around it any more that could handle the error. */
function Faulty({ close }: { readonly close: () => void }) {
  useEffect(
    () => () => {
      throw new Error("A faulty dialog");
    },
    [],
  );
  return <kit.Dialog title="有错的对话框" onClose={close} onSubmit={close} />;
}

export function Widgets() {
  const [password, setPassword] = useState("");
  const [checked, setChecked] = useState(true);
  const [size, setSize] = useState("wide");
  const [file, setFile] = useState<string>();
  const [tab, setTab] = useState("files");
  const askToDelete = async () =>
    note(`${await kit.confirm({ title: "删除这份文件？", message: "删除后无法恢复。", danger: true })}`);
  return (
    <div className={styles.card}>
      <div className={styles.row}>
        <kit.Button variant="primary" onClick={() => kit.showDialog((close) => <PageSetup close={close} />)}>
          页面设置
        </kit.Button>
        <kit.Button icon="save" onClick={() => kit.toast("已保存到“文档”", { tone: "success" })}>
          提示
        </kit.Button>
        <kit.Button variant="danger" onClick={askToDelete}>
          删除文件
        </kit.Button>
        <kit.Button onClick={() => kit.showDialog((close) => <Faulty close={close} />)}>出错</kit.Button>
        <kit.Button loading>正在导出</kit.Button>
        <kit.Button disabled>不可用</kit.Button>
        <kit.IconButton icon="translate" label="English" onClick={() => kit.setLanguage("en-GB")} />
        {(["default", "red", "orange", "green", "blue", "purple"] as const).map((color) => (
          <kit.Tag key={color} color={color}>
            标签
          </kit.Tag>
        ))}
      </div>
      <div className={styles.fields}>
        <kit.Field label="搜索">
          <kit.TextInput icon="search" placeholder="文件名" />
        </kit.Field>
        <kit.Field label="密钥">
          <kit.PasswordField value={password} onValueChange={setPassword} />
        </kit.Field>
        <kit.Field label="地址" error="请输入完整的地址">
          <kit.TextInput defaultValue="example" />
        </kit.Field>
      </div>
      <div className={styles.row}>
        <kit.Checkbox label="显示页码" checked={checked} onChange={setChecked} />
        <kit.Checkbox label="全选" checked indeterminate onChange={setChecked} />
        <kit.Switch label="自动保存" checked={checked} onChange={setChecked} />
        <kit.RadioGroup label="比例" direction="row" value={size} options={SIZES} onChange={setSize} />
        <kit.SegmentedControl label="纸张" value={size} items={SIZES} onChange={setSize} />
      </div>
      <kit.Tabs
        value={tab}
        onChange={setTab}
        items={[
          { value: "files", label: "最近文件" },
          { value: "none", label: "搜索结果" },
        ]}
      >
        {tab === "files" ? (
          <kit.Table
            label="文件"
            className={styles.table}
            columns={COLUMNS}
            rows={FILES}
            rowKey={(row) => row.name}
            selectedKey={file}
            onRowClick={(row) => setFile(row.name)}
          />
        ) : (
          <kit.NoSearchResultsState onClear={() => setTab("files")} />
        )}
      </kit.Tabs>
      <div className={styles.row}>
        {PICTURES.map((src) => (
          <img key={src} src={src} alt="" height={32} />
        ))}
      </div>
    </div>
  );
}

export function FormatPane({ width }: { readonly width: number }) {
  const [color, setColor] = useState<string | null>("#4472C4");
  const [opacity, setOpacity] = useState(80);
  const [size, setSize] = useState("wide");
  const [locked, setLocked] = useState(true);
  return (
    <kit.SidePane title="设置形状格式" width={width} onClose={() => note("close")}>
      <kit.PaneSection title="填充">
        <kit.Field label="颜色">
          <kit.ColorButton value={color} onPick={(choice) => setColor(choice.color)} onNone={() => setColor(null)} />
        </kit.Field>
        <kit.Field label="不透明度">
          <kit.Slider value={opacity} onCommit={setOpacity} />
          <kit.NumberField value={opacity} min={0} max={100} unit="%" width={72} onChange={setOpacity} />
        </kit.Field>
      </kit.PaneSection>
      <kit.PaneSection title="大小">
        <kit.Field label="预设">
          <kit.Select value={size} options={SIZES} onChange={setSize} />
        </kit.Field>
        <kit.Checkbox label="锁定纵横比" checked={locked} onChange={setLocked} />
      </kit.PaneSection>
      <kit.PaneSection title="替代文字">
        <kit.TextArea label="说明" placeholder="为看不到屏幕的人描述这个形状" />
      </kit.PaneSection>
      <kit.EmptyState icon="animation" title="还没有动画" description="选中对象后，在“动画”中添加。" />
    </kit.SidePane>
  );
}

/** Sample answers with everything that a message can contain. */
export const fence = (language: string, body: string) => `\`\`\`${language}\n${body}\n\`\`\``;
export const richFence = (...blocks: object[]) => fence("cc_rich", JSON.stringify({ v: 1, blocks }));

export function surface(components: Record<string, object>, data: object = {}): string {
  const messages = [
    {
      surfaceUpdate: {
        surfaceId: "s",
        components: Object.entries(components).map(([id, component]) => ({ id, component })),
      },
    },
    { dataModelUpdate: { surfaceId: "s", contents: [{ key: ".", valueString: JSON.stringify(data) }] } },
    { beginRendering: { surfaceId: "s", root: "root" } },
  ];
  return `<a2ui-json>${JSON.stringify(messages)}</a2ui-json>`;
}

const picture = (sky: string, hill: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360"><rect width="640" height="360" fill="${sky}"/><path d="M0 360 200 140l140 140 100-80 200 160z" fill="${hill}"/></svg>`,
  )}`;

/** A sound of a tenth of a second, with nothing but silence. */
const SOUND = `data:audio/wav;base64,${Buffer.concat([
  Buffer.from("524946464403000057415645666d74201000000001000100401f0000401f0000010008006461746120030000", "hex"),
  Buffer.alloc(800, 128),
]).toString("base64")}`;

export const PROSE = `## 第三季度经营小结

**营收（含税）**同比增长 18%，客单价从 $5 到 $10 不等，详见 https://example.com/q3，模型可在[模型页](/models)更换。

| 区域 | 营收（万元） | 同比 |
|---|--:|--:|
| 华东 | 1,280 | +21% |
| 华南 | 960 | +14% |

1. 续约率回升，交付周期缩短到 3~5 天
2. 新客成本按 $c = \\frac{m}{n}$ 计算，口径见 \`cost.sql\`
   - [x] 已核对财务口径
   - [ ] 待补充海外数据

> 增长主要来自老客户的增购。

$$g = \\left(\\frac{V_t}{V_0}\\right)^{1/t} - 1$$

${fence("sql", "SELECT region, SUM(amount)\nFROM orders GROUP BY region;")}`;

export const DRAWINGS = [
  fence(
    "echarts",
    "{ xAxis: { data: ['七月', '八月', '九月'] }, yAxis: {}, legend: {}, series: [{ name: '营收', type: 'bar', data: [820, 932, 1290], }] }",
  ),
  fence(
    "mermaid",
    "flowchart LR\n  A[提交申请] --> B{金额超过一万?}\n  B -->|是| C[总监审批]\n  B -->|否| D[财务付款]\n  C --> D",
  ),
  fence(
    "svg",
    '<svg viewBox="0 0 320 80"><rect x="16" y="30" width="288" height="20" rx="10" fill="#e8f1ff"/><rect x="16" y="30" width="210" height="20" rx="10" fill="#0b62db"/></svg>',
  ),
].join("\n\n");

export const BLOCKS = richFence(
  {
    id: "card",
    kind: "card",
    tone: "success",
    title: "合同已归档",
    bodyMarkdown: "**续约合同**已通过法务审核。",
    fields: [
      { label: "客户", value: "远山科技" },
      { label: "金额", value: "¥ 480,000" },
    ],
  },
  {
    id: "list",
    kind: "checklist",
    title: "会前准备",
    items: [
      { id: "a", text: "预订会议室", checked: true },
      { id: "b", text: "发送议程" },
    ],
  },
  {
    id: "diff",
    kind: "diff",
    diff: "diff --git a/通知.md b/通知.md\n@@ -3,2 +3,3 @@\n 各位同事：\n-会议定于周三举行。\n+会议改到周四上午十点。\n+地点不变。",
  },
  { id: "file", kind: "file", url: "output/经营小结.docx", title: "共 6 页" },
  { id: "audio", kind: "audio", url: SOUND, title: "会议录音" },
  {
    id: "gallery",
    kind: "media_gallery",
    items: [
      { url: picture("#cfe3ff", "#4a78b8"), alt: "封面一", caption: "方案一：远山" },
      { url: picture("#ffe3cf", "#d97a3a"), alt: "封面二", caption: "方案二：落日" },
    ],
  },
  {
    id: "widget",
    kind: "html_widget",
    title: "计数器",
    height: 56,
    html: '<button onclick="this.textContent = ++window.n">点我</button><script>n = 0</script>',
  },
);

export const CHOICE = richFence({
  id: "style",
  kind: "interactive",
  title: "汇报用哪种形式？",
  options: [
    { id: "deck", label: "演示文稿", description: "适合现场讲解，约 12 页" },
    { id: "memo", label: "一页纸备忘" },
    { id: "other", label: "其他", customInput: true },
  ],
});

const text = (literalString: string, usageHint?: string) => ({ Text: { text: { literalString }, usageHint } });
const children = (...explicitList: string[]) => ({ children: { explicitList } });
const options = (...labels: string[]) => labels.map((label) => ({ label: { literalString: label }, value: label }));

export const FORM = surface(
  {
    root: { Card: { child: "all" } },
    all: { Column: children("head", "tabs", "line", "foot") },
    head: { Row: children("icon", "title") },
    icon: { Icon: { name: { literalString: "calendarToday" } } },
    title: text("出差申请", "h2"),
    tabs: {
      Tabs: {
        tabItems: [
          { title: { literalString: "行程" }, child: "trip" },
          { title: { literalString: "参考" }, child: "media" },
        ],
      },
    },
    trip: { Column: children("who", "where", "means", "days", "why", "hotel") },
    who: { Row: children("name", "pin") },
    name: { TextField: { label: "申请人", text: { path: "/trip/name", literalString: "林小满" } } },
    pin: { TextField: { label: "审批口令", text: { path: "/trip/pin" }, textFieldType: "obscured" } },
    where: { Row: children("city", "when") },
    city: {
      MultipleChoice: {
        label: "目的地",
        selections: { path: "/trip/city" },
        options: options("北京", "上海", "广州", "深圳", "杭州", "成都", "西安"),
      },
    },
    when: {
      DateTimeInput: {
        label: "出发时间",
        value: { path: "/trip/when", literalString: "2026-03-09T09:30" },
        enableTime: true,
      },
    },
    means: {
      MultipleChoice: {
        label: "交通",
        selections: { path: "/trip/means", literalArray: ["高铁"] },
        options: options("高铁", "飞机"),
        maxAllowedSelections: 1,
      },
    },
    days: { Slider: { label: "天数", value: { path: "/trip/days", literalNumber: 3 }, minValue: 1, maxValue: 9 } },
    why: { TextField: { label: "事由", text: { path: "/trip/why" }, textFieldType: "longText" } },
    hotel: { CheckBox: { label: "需要预订酒店", value: { path: "/trip/hotel" } } },
    media: { Column: children("photo", "sound", "film") },
    photo: { Image: { url: { literalString: picture("#cfe3ff", "#4a78b8") }, fit: "cover" } },
    sound: { AudioPlayer: { url: { literalString: SOUND } } },
    film: { Video: { url: { literalString: SOUND } } },
    line: { Divider: {} },
    foot: { Row: { ...children("rules", "send"), distribution: "spaceBetween" } },
    rules: { Modal: { entryPointChild: "rulesLabel", contentChild: "ruleList" } },
    rulesLabel: text("差旅标准"),
    ruleList: { List: { children: { template: { componentId: "rule", dataBinding: "/rules" } } } },
    rule: { Text: { text: { path: "/item" } } },
    send: {
      Button: {
        child: "sendLabel",
        primary: true,
        action: { name: "apply", context: [{ key: "trip", value: { path: "/trip" } }] },
      },
    },
    sendLabel: text("提交申请"),
  },
  { rules: ["住宿每晚不超过 500 元", "高铁限二等座"] },
);

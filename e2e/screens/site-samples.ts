/** Web pages like those that agents write, for screenshots. */
const LOOK = `:root { --accent: #0b62db; --ground: #f5f6f8; --line: #e3e6ea }
* { box-sizing: border-box } body { margin: 0; background: var(--ground); color: #1f2329; font: 15px/1.6 system-ui, "PingFang SC", "Noto Sans CJK SC", sans-serif }
main { max-width: 880px; margin: auto; padding: 40px 24px } h1 { margin: 0 0 8px; font-size: 28px } p { margin: 0 0 24px; color: #4e5661 }
.cards { display: grid; gap: 16px; grid-template-columns: repeat(auto-fit, minmax(220px, 1fr)) } .card { padding: 20px; border: 1px solid var(--line); border-radius: 12px; background: #fff }
.card b { display: block; font-size: 28px } input, button { height: 40px; padding: 0 12px; border: 1px solid #c9ced6; border-radius: 8px; font: inherit }
button { border: 0; background: var(--accent); color: #fff } form { display: flex; gap: 8px; margin-bottom: 24px } input { flex: 1 } li { margin: 8px 0 }`;

const page = (title: string, body: string) =>
  `<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><title>${title}</title><style>${LOOK}</style></head><body><main><h1>${title}</h1>${body}</main></body></html>`;

const cards = (...entries: [name: string, value: string][]) =>
  `<div class="cards">${entries.map(([name, value]) => `<div class="card">${name}<b>${value}</b></div>`).join("")}</div>`;

export const SITES: readonly (readonly [name: string, html: string])[] = [
  [
    "团队采购清单",
    page(
      "团队采购清单",
      `<p>记下要买的东西，买到后划掉。</p><form><input aria-label="物品" placeholder="物品和数量"><button>添加</button></form>
       <ul><li>打印纸 A4，5 箱</li><li>白板笔，黑色 20 支</li><li>墨盒，2 个</li></ul>`,
    ),
  ],
  [
    "第三季度销售看板",
    page(
      "第三季度销售看板",
      `<p>数据截至 9 月 30 日。</p>${cards(["销售额", "¥1,284 万"], ["新签客户", "46 家"], ["目标完成", "108%"], ["平均回款", "31 天"])}
       <div id="chart" style="height: 320px; margin-top: 16px"></div>
       <script src="https://cdn.jsdelivr.net/npm/echarts@5/dist/echarts.min.js"></script>
       <script>
         echarts.init(document.getElementById("chart")).setOption({
           color: ["#0b62db"], grid: { left: 48, right: 16, top: 24, bottom: 32 },
           xAxis: { data: ["7 月", "8 月", "9 月"] }, yAxis: {}, series: [{ type: "bar", barWidth: 48, data: [386, 421, 477] }],
         });
       </script>`,
    ),
  ],
  [
    "2026 年会活动页",
    page(
      "向新而行 · 2026 年会",
      `<p>1 月 16 日 14:00，国际会议中心三层宴会厅。</p>${cards(["14:00", "签到"], ["14:30", "年度回顾"], ["16:00", "颁奖"], ["18:00", "晚宴"])}`,
    ),
  ],
  [
    "房贷计算器",
    page("房贷计算器", `<p>输入金额和年限，马上看到月供。</p>${cards(["贷款金额", "200 万"], ["月供", "¥9,954"])}`),
  ],
];

import { expect, test } from "vitest";
import { taskIconForTitle } from "./task-icon.tsx";

const types = [
  { label: "分析", icon: "short", show: true },
  { label: "数据分析", icon: "long", show: true },
  { label: "海报", icon: "hidden", show: false },
  { label: "音乐生成", icon: "music", show: false },
];

test.each([
  ["销售数据分析", "long"],
  ["音乐生成：晨曲", "music"],
  ["做一张海报", "/icons/menu/default-task.svg"],
])("%s gets %s", (title, icon) => {
  expect(taskIconForTitle(title, types)).toBe(icon);
});

/** The kinds of results that templates have: their names, icons and quick actions. */
import type { ProductType, QuickAction } from "../../../shared/conversation/index.ts";

interface Look {
  readonly icon: string;
  readonly action?: QuickAction;
}

export const PRODUCT_TYPES: Readonly<Record<ProductType, Look>> = {
  ppt: { icon: "/icons/files-ppt.svg", action: "幻灯片" },
  xlsx: { icon: "/icons/files-xlsx.svg", action: "数据表格" },
  markdown: { icon: "/icons/file-md.svg", action: "文档报告" },
  html: { icon: "/icons/file-html.svg", action: "智能网页" },
  image: { icon: "/icons/files-image.svg" },
};

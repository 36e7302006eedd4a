import { memo } from "react";
import ReactMarkdown, { type Components } from "react-markdown";
import remarkCjkFriendly from "remark-cjk-friendly";
import remarkGfm from "remark-gfm";
import styles from "./markdown.module.css";

/** A model's text loads nothing and leads nowhere: an address is spelled out, for the person to judge and copy. */
const COMPONENTS: Components = {
  img: ({ alt }) => alt,
  a: ({ children, href }) => (
    <>
      {children}
      {href && children !== href && ` (${href})`}
    </>
  ),
};

/** Plain Markdown leaves `**注意：**正文` unbolded, since no blank follows. */
const PLUGINS = [remarkGfm, remarkCjkFriendly];

export const Markdown = memo(({ text }: { readonly text: string }) => (
  <div className={styles.markdown}>
    <ReactMarkdown remarkPlugins={PLUGINS} components={COMPONENTS}>
      {text}
    </ReactMarkdown>
  </div>
));

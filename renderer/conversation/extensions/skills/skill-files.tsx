import { type ComponentProps, createContext, useContext, useEffect, useMemo, useState } from "react";
import {
  type RouteAnswer,
  SKILL_DOCUMENT,
  type SkillFileNode,
  splitFrontMatter,
} from "../../../../shared/conversation/index.ts";
import { fileNameOf } from "../../../../shared/index.ts";
import { CodeView } from "../../../previews/index.ts";
import { CHAT_DIALECT, decodeAddress, Link, MARKDOWN_ELEMENTS, MarkdownTree } from "../../../rich-content/index.ts";
import { EmptyState, Icon, SegmentedControl } from "../../../ui-kit/index.ts";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import { fileIconOf } from "../../file-face/index.ts";
import { PageLoadingFallback } from "../../screen-kit/index.ts";
import page from "../extensions.module.css";
import { filesOf, resolveSkillFileLink } from "./file-links.ts";
import styles from "./skills.module.css";
import { t } from "./texts.ts";

interface TreeProps {
  readonly nodes: readonly SkillFileNode[];
  readonly shown: string | undefined;
  readonly onShow: (path: string) => void;
}

function Folder({ node, ...rest }: Omit<TreeProps, "nodes"> & { readonly node: SkillFileNode & { type: "folder" } }) {
  const [isOpen, setOpen] = useState(true);
  return (
    <li>
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon name={isOpen ? "chevronDown" : "chevronRight"} />
        {node.name}
      </button>
      {isOpen && <Tree nodes={node.children} {...rest} />}
    </li>
  );
}

function Tree({ nodes, shown, onShow }: TreeProps) {
  return (
    <ul>
      {nodes.map((node) =>
        node.type === "folder" ? (
          <Folder key={node.path} node={node} shown={shown} onShow={onShow} />
        ) : (
          <li key={node.path}>
            <button
              type="button"
              aria-current={node.path === shown ? "true" : undefined}
              onClick={() => onShow(node.path)}
            >
              <img src={fileIconOf(node.name)} alt="" width={16} height={16} draggable={false} />
              {node.name}
            </button>
          </li>
        ),
      )}
    </ul>
  );
}

/** Shows a file's text as it is, without rendering it. */
export function SkillCodeViewer({ content, fileName }: { readonly content: string; readonly fileName: string }) {
  return (
    <div className={styles.code}>
      <CodeView key={fileName} name={fileName} text={content} />
    </div>
  );
}

interface DocumentLinks {
  readonly skillName: string;
  readonly tree: readonly SkillFileNode[];
  readonly onShow: (path: string) => void;
}

const LinksContext = createContext<DocumentLinks>({ skillName: "", tree: [], onShow() {} });

/** A link in a skill's document. If the skill doesn't have the linked file, only the link's text is shown. */
function FileOrLink({ children, ...rest }: ComponentProps<"a">) {
  const { tree, onShow } = useContext(LinksContext);
  const { href = "" } = rest;
  if (/^([a-z][a-z\d+.-]*:|#)/i.test(href)) return <Link {...rest}>{children}</Link>;
  const path = resolveSkillFileLink(tree, decodeAddress(href.replace(/#.*/, "")));
  if (!path) return children;
  return (
    <button type="button" data-link title={path} className={styles.fileLink} onClick={() => onShow(path)}>
      {children}
    </button>
  );
}

/**
 * A picture in a skill's document. Only pictures of the skill itself are loaded; for others, the alternative text is
 * shown.
 */
function Picture({ src = "", alt }: ComponentProps<"img">) {
  const { skillName, tree } = useContext(LinksContext);
  const file = useSkillFile(skillName, resolveSkillFileLink(tree, decodeAddress(src)));
  return file && "content" in file && file.isPicture ? <img src={file.content} alt={alt} /> : <span>{alt}</span>;
}

const ELEMENTS = { ...MARKDOWN_ELEMENTS, a: FileOrLink, img: Picture };

interface DocumentProps extends DocumentLinks {
  readonly content: string;
  readonly name: string;
}

/** Renders a Markdown document. Its links open the skill's other files. */
function SkillDocument({ content, name, skillName, tree, onShow }: DocumentProps) {
  const html = useMemo(() => CHAT_DIALECT.toHtmlTree(CHAT_DIALECT.parse(splitFrontMatter(content).body)), [content]);
  const links = useMemo(() => ({ skillName, tree, onShow }), [skillName, tree, onShow]);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by keyboard
    <article tabIndex={0} aria-label={name} className={styles.document}>
      <LinksContext value={links}>
        <MarkdownTree tree={html} elements={ELEMENTS} />
      </LinksContext>
    </article>
  );
}

type Loaded = { readonly path: string } & (RouteAnswer<"skillFile"> | { readonly failure: string });

function useSkillFile(name: string, path: string | undefined): Loaded | undefined {
  const [loaded, setLoaded] = useState<Loaded>();
  useEffect(() => {
    if (path === undefined) return;
    const reading = new AbortController();
    callBackend("skillFile", { query: { name, path } }, { signal: reading.signal }).then(
      (answer) => setLoaded({ path, ...answer }),
      (error) => {
        if (reading.signal.aborted) return;
        const isNoText = error instanceof BackendError && error.code === "NOT_TEXT";
        setLoaded({ path, failure: isNoText ? t.notText() : t.fileFailed() });
      },
    );
    return () => reading.abort();
  }, [name, path]);
  return loaded?.path === path ? loaded : undefined;
}

interface ContentProps extends DocumentLinks {
  readonly file: Loaded | undefined;
  readonly asDocument: boolean;
}

function Content({ file, asDocument, ...links }: ContentProps) {
  if (!file) return <PageLoadingFallback />;
  if ("failure" in file) return <EmptyState icon="fileError" title={file.failure} className={page.empty} />;
  const { path, content, isPicture } = file;
  if (!content.trim()) return <EmptyState icon="fileText" title={t.emptyFile()} className={page.empty} />;
  if (isPicture) return <img src={content} alt={path} className={styles.picture} />;
  return asDocument ? (
    <SkillDocument key={path} content={content} name={path} {...links} />
  ) : (
    <SkillCodeViewer content={content} fileName={fileNameOf(path)} />
  );
}

type Look = "reading" | "sourceText";

/** The list of the skill's files beside the contents of one of them. */
export function SkillFiles({
  skillName,
  tree,
}: {
  readonly skillName: string;
  readonly tree: readonly SkillFileNode[];
}) {
  const [shown, setShown] = useState(() => {
    const files = filesOf(tree);
    return (files.find(({ path }) => path === SKILL_DOCUMENT) ?? files[0])?.path;
  });
  const [look, setLook] = useState<Look>("reading");
  const file = useSkillFile(skillName, shown);
  const isMarkdown = /\.(md|markdown)$/i.test(shown ?? "");
  return (
    <section aria-label={t.files()} className={styles.files}>
      <nav aria-label={t.files()} className={styles.tree}>
        <Tree nodes={tree} shown={shown} onShow={setShown} />
      </nav>
      <div className={styles.viewer}>
        <div className={styles.bar}>
          <span title={shown}>{shown}</span>
          {isMarkdown && (
            <SegmentedControl
              label={t.view()}
              items={[
                { value: "reading", label: t.reading() },
                { value: "sourceText", label: t.sourceText() },
              ]}
              value={look}
              onChange={setLook}
              data-density="compact"
            />
          )}
        </div>
        <Content
          file={file}
          asDocument={isMarkdown && look === "reading"}
          skillName={skillName}
          tree={tree}
          onShow={setShown}
        />
      </div>
    </section>
  );
}

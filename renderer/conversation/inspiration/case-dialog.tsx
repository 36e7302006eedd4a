import { useEffect, useState } from "react";
import type { InspirationTemplate } from "../../../shared/conversation/index.ts";
import { Button, Dialog, Icon, IconButton, Tag } from "../../ui-kit/index.ts";
import { AgentAvatar, useAgents } from "../agents/index.ts";
import { useLastThreadId } from "../base/index.ts";
import { parsePromptTemplate } from "../composer/index.ts";
import { SkillIcon, skillCatalogue, skillLabel } from "../extensions/index.ts";
import { threadTitle, useThread } from "../threads/index.ts";
import styles from "./case-dialog.module.css";
import { FeaturedCasePreview } from "./case-preview.tsx";
import { categoryOf } from "./tags.ts";
import { t } from "./texts.ts";

interface CaseDialogProps {
  readonly template: InspirationTemplate;
  readonly onClose: () => void;
  /** Puts the request into the composer of a thread, or of a new one if none is given. */
  readonly onCreateSame: (threadId?: string) => void;
}

/** Shows a template's result beside its request. */
export function CaseDialog({ template, onClose, onCreateSame }: CaseDialogProps) {
  const [hasDetails, setDetails] = useState(true);
  const thread = useThread(useLastThreadId());
  return (
    <Dialog
      title={template.title}
      width={1160}
      className={styles.footer}
      submitLabel={t.createSame()}
      cancelLabel={t.close()}
      closesOnBackdrop
      onSubmit={() => onCreateSame()}
      onClose={onClose}
      footer={
        <>
          <IconButton
            icon="panelRight"
            label={hasDetails ? t.hideDetails() : t.showDetails()}
            aria-pressed={hasDetails}
            className={styles.toggle}
            onClick={() => setDetails(!hasDetails)}
          />
          {thread && thread.deletedAt === undefined && (
            <Button className={styles.here} title={threadTitle(thread)} onClick={() => onCreateSame(thread.id)}>
              {t.forThread({ title: threadTitle(thread) })}
            </Button>
          )}
        </>
      }
    >
      <div className={styles.case} data-details={hasDetails}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard */}
        <section aria-label={t.preview()} tabIndex={0} className={styles.result}>
          <FeaturedCasePreview product={template.products[0]} />
        </section>
        {hasDetails && <Details {...template} />}
      </div>
    </Dialog>
  );
}

function Details({ summary, prompt, tags, agents: members, skills }: InspirationTemplate) {
  const agents = useAgents();
  const known = skillCatalogue.useCatalogue((catalogue) => catalogue.skills);
  useEffect(skillCatalogue.follow, []);
  const category = categoryOf(tags);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
    <section aria-label={t.details()} tabIndex={0} className={styles.details}>
      <p className={styles.summary}>{summary}</p>
      <div className={styles.tags}>
        {tags.map((tag) => (
          <Tag key={tag} color={tag === category ? "blue" : "default"}>
            {tag}
          </Tag>
        ))}
      </div>
      <section>
        <h3>{t.request()}</h3>
        <Prompt template={prompt} />
        <small>{t.requestHint()}</small>
      </section>
      <section>
        <h3>{t.madeBy()}</h3>
        {members.map(({ id, name, icon }) => {
          const agent = agents.find((one) => one.id === id) ?? { displayName: name, avatar: icon, roleDescription: "" };
          return (
            <div key={id} className={styles.member}>
              <AgentAvatar agent={agent} size={32} />
              <b>{agent.displayName}</b>
              <span title={agent.roleDescription}>{agent.roleDescription}</span>
            </div>
          );
        })}
      </section>
      {skills.length > 0 && (
        <section>
          <h3>{t.skills()}</h3>
          {skills.map(({ id, icon: iconUrl }) => {
            const description = known.find(({ name }) => name === id)?.description;
            return (
              <div key={id} className={styles.member}>
                <SkillIcon skill={{ displayName: skillLabel(id), iconUrl }} size={32} />
                <b>{skillLabel(id)}</b>
                <span title={description}>{description}</span>
              </div>
            );
          })}
        </section>
      )}
    </section>
  );
}

/** The prompt of a template with its blanks marked. Empty blanks are shown by their label. */
function Prompt({ template }: { readonly template: string }) {
  return (
    <p className={styles.prompt}>
      {parsePromptTemplate(template).map((block, at) =>
        typeof block === "string" ? (
          block
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a fixed text
          <mark key={at}>
            {block.type === "file" && <Icon name="attach" size={12} />}
            {block.defaultText}
          </mark>
        ),
      )}
    </p>
  );
}

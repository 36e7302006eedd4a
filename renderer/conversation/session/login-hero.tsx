import { Icon } from "../../ui-kit/index.ts";
import styles from "./login-hero.module.css";
import { t } from "./texts.ts";

const FEATURES = [
  { icon: "fileText", title: t.files, description: t.filesHint },
  { icon: "fileSlides", title: t.slides, description: t.slidesHint },
  { icon: "shield", title: t.consent, description: t.consentHint },
] as const;

export function LoginHero({ layout = "split" }: { readonly layout?: "split" | "standalone" }) {
  return (
    <div className={styles.hero} data-layout={layout}>
      <img src="/images/Lumaro.svg" alt="Lumaro" width={248} height={56} draggable={false} />
      <div>{t.slogan()}</div>
      <ul>
        {FEATURES.map(({ icon, title, description }) => (
          <li key={icon}>
            <Icon name={icon} size={32} />
            <strong>{title()}</strong>
            {description()}
          </li>
        ))}
      </ul>
    </div>
  );
}

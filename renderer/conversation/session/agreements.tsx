/** What an edition asks its users to agree to. */
import { Fragment } from "react";
import { z } from "zod";
import type { DistributionPolicy } from "../../../shared/conversation/index.ts";
import { storedState } from "../base/index.ts";
import styles from "./agreements.module.css";
import { t } from "./texts.ts";

type Agreements = DistributionPolicy["agreements"];

/** The agreements as they were when this user agreed. Others have to be agreed to anew. */
const useAgreed = storedState("quorvel-agreed", z.string(), "");

export function useAgreement(agreements: Agreements = []) {
  const asked = agreements.length > 0 ? JSON.stringify(agreements) : "";
  const agreed = useAgreed();
  return {
    hasAgreed: asked === "" || asked === agreed,
    agree: () => void (asked && useAgreed.setState(asked, true)),
  };
}

export function AgreementLinks({ agreements = [] }: { readonly agreements: Agreements }) {
  if (agreements.length === 0) return null;
  return (
    <p className={styles.agreements}>
      {t.agreeing()}
      {agreements.map(({ title, url }, index) => (
        <Fragment key={title}>
          {index > 0 && (index === agreements.length - 1 ? t.and() : t.listComma())}
          {url ? (
            <a href={url} target="_blank" rel="noopener noreferrer">
              《{title}》
            </a>
          ) : (
            `《${title}》`
          )}
        </Fragment>
      ))}
    </p>
  );
}

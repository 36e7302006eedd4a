/** Explains what an API key is and where to get one. */
import type { ProviderId } from "../../../../ai-core/index.ts";
import { type FormValues, isOfMarket, type MARKET_PROVIDER, providerOf } from "./form-values.ts";
import styles from "./models.module.css";
import { t } from "./texts.ts";

/** The pages on which providers hand out their keys. */
const KEY_PAGES: Partial<Record<ProviderId | typeof MARKET_PROVIDER.id, string>> = {
  anthropic: "https://console.anthropic.com/settings/keys",
  gemini: "https://aistudio.google.com/apikey",
  deepseek: "https://platform.deepseek.com/api_keys",
  openai: "https://platform.openai.com/api-keys",
  kimi: "https://platform.moonshot.cn/console/api-keys",
  glm: "https://open.bigmodel.cn/usercenter/apikeys",
  qwen: "https://bailian.console.aliyun.com",
  doubao: "https://console.volcengine.com/ark",
  minimax: "https://platform.minimaxi.com",
  xai: "https://console.x.ai",
  mistral: "https://console.mistral.ai/api-keys",
  openrouter: "https://openrouter.ai/settings/keys",
};

export function KeyHelp({ values }: { readonly values: FormValues }) {
  if (values.activeTab === "custom" || isOfMarket(values)) return null;
  const provider = providerOf(values);
  const url = provider && !values.customProviderUrlEnabled && KEY_PAGES[provider.id];
  if (provider && !url) return null;
  return (
    <ol aria-label={t.keySteps()} className={styles.steps}>
      <li>
        {/* There is always a line here, so that the dialog doesn't jump when a provider is chosen. */}
        {provider && url ? (
          <a href={url} target="_blank" rel="noopener noreferrer">
            {t.getKey({ name: provider.label })}
          </a>
        ) : (
          t.chooseProvider()
        )}
      </li>
      <li>{t.makeKey()}</li>
      <li>{t.pasteKey()}</li>
    </ol>
  );
}

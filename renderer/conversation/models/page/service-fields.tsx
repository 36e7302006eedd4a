/** The fields that say which model is meant, and at which address. */
import { exampleAddress, PROVIDER_NAMES } from "../../../../ai-core/index.ts";
import { MODEL_PROTOCOLS } from "../../../../shared/conversation/index.ts";
import { Button, Checkbox, Field, Select, Spinner, Tag, TextInput } from "../../../ui-kit/index.ts";
import { AlertBar } from "../../notices/index.ts";
import {
  type FormErrors,
  type FormValues,
  findProvider,
  isOfMarket,
  MARKET_PROVIDER,
  PROVIDERS,
  providerOf,
  TYPED_MODEL,
} from "./form-values.ts";
import { useModelMarketOptions } from "./model-market.ts";
import styles from "./models.module.css";
import { t } from "./texts.ts";

export interface FieldsProps {
  readonly values: FormValues;
  readonly errors: FormErrors;
  readonly change: (change: Partial<FormValues>) => void;
}

const VERBATIM = { autoComplete: "off", spellCheck: false } as const;

function NameField({ values, errors, change }: FieldsProps) {
  return (
    <Field label={t.modelName()} error={errors.name}>
      <TextInput
        {...VERBATIM}
        maxLength={200}
        placeholder={t.modelNameHint()}
        value={values.name}
        onValueChange={(name) => change({ name })}
      />
    </Field>
  );
}

/** The default addresses of common programs that run models on the person's own computer. */
const ON_THIS_COMPUTER = { ollama: "http://localhost:11434/v1", lmStudio: "http://localhost:1234/v1" };

function AddressField({ values, errors, change }: FieldsProps) {
  const isOwn = values.activeTab === "custom" && values.protocol === "openai";
  return (
    <Field label={t.address()} error={errors.baseUrl} hint={isOwn && t.ownComputer(ON_THIS_COMPUTER)}>
      <TextInput
        {...VERBATIM}
        placeholder={exampleAddress(values.protocol)}
        value={values.baseUrl}
        onValueChange={(baseUrl) => change({ baseUrl })}
      />
    </Field>
  );
}

function MarketField({ values: { marketModels }, errors, change }: FieldsProps) {
  const { options, error, retry } = useModelMarketOptions();
  if (error) {
    return (
      <AlertBar mode="error" action={<Button onClick={retry}>{t.retry()}</Button>}>
        {error}
      </AlertBar>
    );
  }
  return (
    <Field label={t.model()} error={errors.marketModels}>
      <div className={styles.market}>
        {!options && <Spinner />}
        {options?.map((model) => {
          const others = marketModels.filter(({ id }) => id !== model.id);
          const about = [model.developer, model.description].filter(Boolean).join(" · ");
          return (
            <div key={model.id} className={styles.offer}>
              <Checkbox
                label={model.name}
                checked={others.length < marketModels.length}
                // Models that are added together must have the same address.
                disabled={others.some(({ baseUrl }) => baseUrl !== model.baseUrl)}
                onChange={(checked) => change({ marketModels: checked ? [...others, model] : others })}
              />
              <span className={styles.labels}>
                {model.labels.map((label) => (
                  <Tag key={label}>{label}</Tag>
                ))}
                {model.isSubscribed && <Tag color="green">{t.subscribed()}</Tag>}
              </span>
              {about && <small title={about}>{about}</small>}
            </div>
          );
        })}
      </div>
    </Field>
  );
}

/** Well-known providers from which people here get a key at once. They are listed first. */
const FAMILIAR: readonly string[] = ["deepseek", "qwen", "kimi", "doubao", "glm", "minimax", "openai"];
const isFamiliar = ({ id }: { readonly id: string }) => FAMILIAR.includes(id);
const BY_FAMILIARITY = [
  ...PROVIDERS.filter(isFamiliar).sort((one, other) => FAMILIAR.indexOf(one.id) - FAMILIAR.indexOf(other.id)),
  ...PROVIDERS.filter((provider) => !isFamiliar(provider)),
];

export function ProviderFields({ offersMarket, ...props }: FieldsProps & { readonly offersMarket: boolean }) {
  const { values, errors, change } = props;
  const offered = [...(offersMarket || values.market ? [MARKET_PROVIDER] : []), ...BY_FAMILIARITY];
  function choose(providerId: string) {
    if (providerId === values.providerId) return;
    const { models = [], baseUrl = "", protocol = "openai" } = findProvider(values, providerId) ?? {};
    change({
      providerId,
      modelOption: models[0] ?? TYPED_MODEL,
      baseUrl,
      protocol,
      customProviderUrlEnabled: false,
      // A key must not be sent to another provider than the one for which it was entered.
      ...(values.providerId && { apiKey: "" }),
    });
  }
  return (
    <>
      <fieldset className={styles.providers} aria-label={t.provider()}>
        {offered.map(({ id, label }) => (
          <label key={id}>
            <input
              type="radio"
              name="provider"
              value={id}
              checked={id === values.providerId}
              onChange={() => choose(id)}
            />
            {label}
          </label>
        ))}
      </fieldset>
      {errors.providerId && (
        <p role="alert" className={styles.missing}>
          {errors.providerId}
        </p>
      )}
      {isOfMarket(values) && <MarketField {...props} />}
    </>
  );
}

/** The model and address at a provider. For most people, the suggested ones are right. */
export function ProviderDetails(props: FieldsProps) {
  const { values, change } = props;
  const provider = providerOf(values);
  if (!provider) return null;
  return (
    <>
      <Field label={t.model()}>
        <Select
          value={values.modelOption}
          options={[
            ...provider.models.map((model) => ({ value: model, label: model })),
            { value: TYPED_MODEL, label: t.typedModel() },
          ]}
          onChange={(modelOption) => change({ modelOption })}
        />
      </Field>
      {values.modelOption === TYPED_MODEL && <NameField {...props} />}
      <Checkbox
        label={t.ownAddress()}
        checked={values.customProviderUrlEnabled}
        onChange={(customProviderUrlEnabled) => change({ customProviderUrlEnabled })}
      />
      {values.customProviderUrlEnabled && <AddressField {...props} />}
    </>
  );
}

export function CustomFields(props: FieldsProps) {
  return (
    <>
      <Field label={t.protocol()}>
        <Select
          value={props.values.protocol}
          options={MODEL_PROTOCOLS.map((value) => ({ value, label: t.compatible({ name: PROVIDER_NAMES[value] }) }))}
          onChange={(protocol) => props.change({ protocol })}
        />
      </Field>
      <AddressField {...props} />
      <NameField {...props} />
    </>
  );
}

import { expect, test } from "vitest";
import type { ModelConfig } from "../../../../shared/conversation/index.ts";
import { accessOf, errorsOf, type FormValues, initialValues } from "./form-values.ts";

const STORED: ModelConfig = {
  id: "1",
  name: "deepseek-lite",
  protocol: "openai",
  baseUrl: "https://api.deepseek.com/v1",
  providerName: "DeepSeek",
  serviceType: "custom",
  accountRef: "a",
  apiKeySuffix: "4471",
  keyMissing: false,
  icon: "",
  labels: [],
  contextWindow: 64_000,
};

test.each<[Partial<ModelConfig>, Partial<FormValues>]>([
  [{ providerName: "" }, { providerId: "deepseek", customProviderUrlEnabled: false }],
  [{ baseUrl: "https://proxy.example/v1" }, { providerId: "deepseek", customProviderUrlEnabled: true }],
  [{ protocol: "anthropic" }, { activeTab: "custom" }],
  [
    { serviceType: "maas", providerName: "Norvane", baseUrl: "https://maas.example/v2" },
    { activeTab: "provider", providerId: "norvane-maas", customProviderUrlEnabled: false },
  ],
  [{ providerName: "", baseUrl: "http://127.0.0.1:8080" }, { activeTab: "custom" }],
])("the form of a model with %o shows %o, and saves it unchanged", (change, selection) => {
  const { name, protocol, baseUrl, contextWindow } = { ...STORED, ...change };
  const values = initialValues({ ...STORED, ...change });
  expect(values).toMatchObject(selection);
  expect(accessOf(values)).toMatchObject({ protocol, baseUrl, models: [{ name, contextWindow }] });
});

test.each<[Partial<FormValues>, string[], Partial<ModelConfig>?]>([
  [{}, []],
  [{}, ["apiKey"], { keyMissing: true }],
  [{ customProviderUrlEnabled: true, baseUrl: "https://other.example" }, ["apiKey"]],
  [{ activeTab: "custom", baseUrl: "localhost:11434/v1" }, []],
  [{ activeTab: "custom", baseUrl: "https://li:pw@host.example", name: " " }, ["name", "baseUrl"]],
  [{ apiKey: "ｓｋ-1", contextWindow: "128k" }, ["apiKey", "contextWindow"]],
])("the form with %o objects to %j", (change, fields, stored = {}) => {
  const existing = { ...STORED, ...stored };
  expect(Object.keys(errorsOf({ ...initialValues(existing), ...change }, existing))).toEqual(fields);
});

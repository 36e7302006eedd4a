/**
 * The addresses of the maker's cloud, set when the program is built. Without them, models are bought from their
 * providers.
 */
export const CLOUD_SETTINGS = {
  deploymentPage: String(import.meta.env?.VITE_MODEL_DEPLOYMENT_URL ?? "/models"),
  domainPattern: String(import.meta.env?.VITE_CLOUD_DOMAIN_PATTERN ?? "未配置"),
};

export const DAILY_QUOTA_EXHAUSTED_MESSAGE = `您好，截至目前您今日的免费模型使用额度已用尽。
如需继续使用服务，可选择[购买](${CLOUD_SETTINGS.deploymentPage})Norvane云MaaS模型服务进行接入；或于次日再次访问，系统将为您重置免费额度。`;

import { GOOD_CONTEXT, MIN_CONTEXT } from "../../../../ai-core/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["模型", "Models"],
  description: ["助手通过这些模型回答问题、完成任务。", "The agents answer and work through these models."],
  add: ["添加模型", "Add a model"],
  editTitle: ["编辑模型", "Edit model"],
  none: ["还没有模型", "No models yet"],
  noneText: [
    "接入模型服务或本机模型后，就可以开始对话。",
    "Connect a model service with your API key, or a model on this computer, to begin.",
  ],
  loadFailed: ["模型列表加载失败", "The models could not be loaded"],
  retry: ["重试", "Try again"],
  keysDontPersist: [
    "这台电脑没有可用的密钥库，API Key 只保留到 Lumaro 退出，之后需要重新输入。",
    "This computer keeps no secrets, so an API key lasts only until Lumaro quits.",
  ],
  keysDontPersistOnWindows: [
    "这台电脑限制了 PowerShell，Lumaro 无法保管密钥，API Key 只保留到 Lumaro 退出，之后需要重新输入。",
    "PowerShell is restricted on this computer, so Lumaro can't keep secrets. An API key lasts only until it quits.",
  ],
  keyMissing: ["需重新输入 API Key", "Needs its key again"],
  model: ["模型", "Model"],
  provider: ["服务商", "Provider"],
  labels: ["标签", "Labels"],
  actions: ["操作", "Actions"],
  test: ["测试连接", "Test"],
  testing: ["测试中...", "Testing..."],
  edit: ["编辑", "Edit"],
  delete: ["删除", "Delete"],
  deleting: ["删除中...", "Deleting..."],
  connected: ["连接正常", "It answers"],
  notConnected: ["连接失败：{reason}", "It doesn't answer. {reason}"],
  deleteTitle: ["删除模型“{name}”？", "Delete {name}?"],
  deleteText: ["使用它的会话会改用其他模型，已有的消息不受影响。", "Threads that use it go on with another model."],
  deleteFailed: ["删除失败", "Not deleted"],

  providerTab: ["模型服务商", "Provider"],
  customTab: ["本机或自定义", "This computer or custom"],
  way: ["接入方式", "Kind of access"],
  typedModel: ["手动输入模型名称", "Enter a model's name"],
  modelName: ["模型名称", "Model name"],
  modelNameHint: ["与服务商文档中的模型 ID 一致", "The model's id, as the provider spells it"],
  protocol: ["接口协议", "Protocol"],
  compatible: ["{name} 兼容", "Compatible with {name}"],
  address: ["接口地址", "Address"],
  ownComputer: [
    "这台电脑上的模型：Ollama 填 {ollama}，LM Studio 填 {lmStudio}",
    "A model on this computer: {ollama} for Ollama, {lmStudio} for LM Studio",
  ],
  ownAddress: ["使用自定义接口地址", "Use another address"],
  apiKey: ["API Key", "API key"],
  keyKept: ["留空则继续使用已保存的 Key", "Leave empty to keep the stored key"],
  keyOptional: ["本机运行的模型可以留空", "A model on this computer may need none"],
  keyHint: [
    "加密保存在这台电脑上，只发送给上面的模型服务。",
    "Kept encrypted on this computer, and sent only to this service.",
  ],
  keySteps: ["如何获取密钥", "How to get a key"],
  chooseProvider: ["在上面选择一家模型服务商", "Choose a provider above"],
  getKey: ["打开 {name} 网站并登录", "Open the site of {name}, and sign in"],
  makeKey: ["新建一个 API Key（访问密钥）并复制", "Make an API key there, and copy it"],
  pasteKey: ["粘贴到下面。单位已购买的，可以直接向 IT 同事要", "Paste it below. Your IT may already have one"],
  contextWindow: ["上下文长度", "Context length"],
  contextExample: ["Token 数，如 128000", "In tokens, such as 128000"],
  icon: ["图标", "Icon"],
  chooseIcon: ["选择图片", "Choose a picture"],
  removeIcon: ["移除", "Remove"],
  submit: ["测试并添加", "Test and add"],
  save: ["保存", "Save"],
  needsProvider: ["请选择服务商", "Choose a provider"],
  needsName: ["请输入模型名称", "Enter the model's name"],
  needsModels: ["请至少选择一个模型", "Choose at least one model"],
  badAddress: [
    "请输入以 https:// 或 http:// 开头的地址，不含用户名和密码",
    "Enter an http(s) address without a login in it",
  ],
  needsKey: ["请输入 API Key", "Enter the API key"],
  badKey: ["API Key 含有无效字符，请重新复制", "The key holds characters that no key has"],
  badContext: ["请输入正整数", "Enter a whole number"],
  subscribed: ["已开通", "Subscribed"],
  marketFailed: ["模型广场加载失败 ({status})", "The model market could not be loaded ({status})"],

  iconTypeTitle: ["图标格式不支持", "Unsupported icon"],
  iconType: ["仅支持 png、jpeg、jpg 格式图片", "Only PNG and JPEG pictures can be used"],
  iconSizeTitle: ["图标文件过大", "The icon is too large"],
  iconSize: ["图片大小不能超过 200KB", "A picture may have at most 200 KB"],
  iconFailed: ["图标上传失败", "The icon could not be read"],

  existsTitle: ["模型已存在", "The model exists"],
  exists: [
    "模型「{name}」已存在于该 API Key 下，无法重复创建。是否编辑既有配置？",
    "{name} exists under this API key already. Edit it?",
  ],
  goEdit: ["前往编辑", "Edit it"],
  namesakeTitle: ["同名模型已存在", "A model of this name exists"],
  namesake: [
    "模型「{name}」已存在于其他 API Key 下。仍要创建新的自定义模型配置吗？",
    "{name} exists under another API key. Add it all the same?",
  ],
  createAnyway: ["仍然创建", "Add it"],
  riskTitle: ["使用第三方模型服务", "Using another firm's model service"],
  risk: [
    "你的消息、附件和助手读取的文件内容会发送给 {host}，并按该服务的条款处理和计费。请确认它符合你所在单位的数据安全要求。",
    "Your messages, attachments and the files that agents read are sent to {host}, and handled and billed by its terms. Make sure that your organisation allows this.",
  ],
  localTitle: ["使用这台电脑上的模型", "Using a model on this computer"],
  local: [
    "你的消息、附件和助手读取的文件内容会交给这台电脑上的 {host}，不会发往外部服务，也不产生费用。请确认它是你自己启动的程序。",
    "Your messages, attachments and the files that agents read are handed to {host} on this computer, and to no service outside. Make sure that you have started that program yourself.",
  ],
  agree: ["我已同意", "I agree"],
  conflictTitle: ["助手正在使用这个模型", "Agents use this model"],
  conflict: ["这些助手会改用新的设置来回答。确定继续吗？", "These agents will answer with the new settings. Go on?"],
  conflictRow: ["{model}：{agents}", "{model}: {agents}"],
  overwrite: ["继续更新", "Go on"],
  imported: ["模型接入成功", "The model was added"],
  importFailed: ["模型接入失败，请核对接入信息后重试", "The model was not added. Check the details and try again."],
  saved: ["模型已保存", "The model was saved"],

  subscription: ["Token Plan 订阅无效或已过期", "The Token Plan subscription is invalid or has expired"],
  noSubscription: ["{n}个模型订阅无效或已过期", "{n} without a valid subscription"],
  unsupportedPlan: ["{n}个模型不支持Token Plan订阅", "{n} not covered by the Token Plan"],
  notEnabled: ["{n}个模型未开通", "{n} not enabled"],
  quotaExhausted: ["{n}个模型额度已用尽", "{n} out of quota"],
  rateLimit: ["{n}个模型请求限流", "{n} rate-limited"],
  timeout: ["{n}个模型连接超时", "{n} timed out"],
  server: ["{n}个模型服务暂时不可用", "{n} unavailable for now"],
  other: ["{n}个模型连通性检测失败", "{n} failed the connection test"],
  notForChat: ["这个模型不支持对话，请换一个对话模型。", "This model doesn't chat. Choose one that does."],
  checkKey: ["服务商拒绝了这个 API Key，请核对后重试。", "The provider refuses this API key."],
  checkAddress: [
    "无法连接到模型服务，请检查网络。自己填写了接口地址的，也请核对地址。",
    "The service can't be reached. Check the network, and the address if you entered one yourself.",
  ],
  notRunning: [
    "接口地址拒绝连接。自己运行的模型，请先启动它的程序；其他的，请检查地址。",
    "The address takes no connections. If you run the model yourself, start its program first. If not, check the address.",
  ],
  checkProxy: [
    "无法通过代理服务器连接，请在“设置”的“网络”中检查代理。",
    "The proxy gives no way there. Check it in the settings, under Network.",
  ],
  checkName: [
    "找不到这个模型，请核对模型名称。自己填写的接口地址应类似 {example}。",
    "There is no such model. Check its name. An address of your own should look like {example}.",
  ],
  webPage: [
    "这个地址返回的是网页，不是模型接口。请核对接口地址，并确认当前网络不需要先登录。",
    "A web page answers at this address. Check it, and whether this network wants you to sign in first.",
  ],
  noTools: [
    "这个模型不能调用工具，助手无法用它工作。请换一个支持工具调用的模型。",
    "This model can't use tools, which agents need. Choose one that can.",
  ],
  toolsOff: [
    "运行模型的程序没有打开工具调用。请加上启动参数后重新启动它：llama.cpp 用 --jinja，vLLM 用 --enable-auto-tool-choice 和 --tool-call-parser。",
    "The program that runs the model was started without tools. Start llama.cpp with --jinja, or vLLM with --enable-auto-tool-choice and --tool-call-parser.",
  ],
  loading: ["模型还在加载，请等它加载完再测试。", "The model is still being loaded. Test it once it is there."],
  contextTooSmall: [
    `模型的上下文长度太小，放不下助手要用的内容。请在运行模型的程序中把它调到 ${GOOD_CONTEXT}（至少 ${MIN_CONTEXT}）再测试：Ollama 在设置（Settings）的 Context length 中调，LM Studio 在加载模型时调。内存不够的，请换一个更小的模型。`,
    `The model's context is too short for agents. Raise it to ${GOOD_CONTEXT} (${MIN_CONTEXT} at least) in the program that runs the model, and test again: in Ollama under Settings, Context length; in LM Studio when you load the model. If that takes too much memory, choose a smaller model.`,
  ],
  region: [
    "这个服务商不支持当前网络所在的地区。请换一个服务商，或在“设置”的“网络”中填写单位的代理。",
    "This provider doesn't serve the region of this network. Choose another, or enter your organisation's proxy in the settings.",
  ],
  enableFirst: [
    "服务商账户还没有开通这个模型，请在服务商网站开通后重试。",
    "The account has no access to this model yet. Get it on the provider's site, and try again.",
  ],
  noCredit: ["服务商账户的余额不足，请充值后重试。", "The account has run out of credit."],
});

/**
 * Explains why keys can't be stored on disk. On Windows that is always possible, but only through PowerShell, which may
 * be blocked.
 */
export function whyKeysDontPersist(): string {
  return navigator.userAgent.includes("Windows") ? t.keysDontPersistOnWindows() : t.keysDontPersist();
}

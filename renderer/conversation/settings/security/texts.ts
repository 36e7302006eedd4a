import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  approval: ["授权与策略", "Permissions and policies"],
  loadFailed: ["安全设置加载失败", "The security settings could not be loaded"],
  approvalBar: ["操作前询问", "Ask before acting"],
  approvalBarText: [
    "助手访问其他文件夹、修改已有文件或用连接器修改数据前，先征得你的同意",
    "Agents ask before they reach other folders, change existing files, or change data through connectors",
  ],
  unaskedTitle: ["关闭操作前询问？", "Let agents act without asking?"],
  unaskedMessage: [
    "助手会直接读取和覆盖电脑上的文件，用连接器修改数据，需要时也会把你在表单中填写的密码发给连接器。部分操作无法撤销，只有安全策略禁止的操作会被拒绝。",
    "They will read and replace files on this computer, change data through connectors, and give those the passwords that you type into forms, where needed. Some of that can't be undone. Only what a policy forbids is refused.",
  ],
  stopAsking: ["关闭询问", "Don't ask"],
  workspaceRw: ["自由读写工作文件夹", "Free use of the working folder"],
  workspaceRwText: [
    "助手修改工作文件夹中的已有文件时不再询问",
    "Agents change files in the working folder without asking",
  ],
  policies: ["安全策略", "Policies"],
  searchPolicies: ["搜索策略", "Search policies"],
  grants: ["长期授权", "Lasting permissions"],

  trash: ["回收站", "Trash"],
  cleanup: ["自动清理回收站", "Empty the trash by itself"],
  cleanupText: ["会话删除 {days} 天后彻底删除", "Threads are deleted for good after {days} days"],
  cleanupTitle: ["自动清理回收站？", "Empty the trash by itself?"],
  cleanupMessage: [
    "已在回收站中超过 {days} 天的会话会立即彻底删除，无法恢复。项目文件夹中的文件会保留。",
    "Threads that have been there for more than {days} days are deleted for good now. Files in their folders stay.",
  ],
  enable: ["开启", "Turn on"],
  cleanupFailed: ["清理设置加载失败", "The setting could not be loaded"],
  records: ["清理记录", "What was deleted"],
  searchRecords: ["搜索清理记录", "Search"],
  thread: ["会话", "Thread"],
  cleanedAt: ["清理时间", "Deleted"],
  noRecords: ["还没有清理记录", "Nothing was deleted yet"],
  recordsFailed: ["清理记录加载失败", "The list could not be loaded"],

  pages: ["分页", "Pages"],
  previous: ["上一页", "Previous page"],
  next: ["下一页", "Next page"],
  page: ["第 {page} 页", "Page {page}"],

  sandbox: ["运行保护", "Protection"],
  expand: ["展开", "Details"],
  file: ["文件安全", "Files"],
  fileText: [
    "助手在会话的工作文件夹中工作，越界需要你的授权",
    "Agents keep to the working folder, and need your leave to go elsewhere",
  ],
  fileFacts: [
    "助手在会话的工作文件夹中读写文件。读取或写入其他位置，需要你的授权。\n修改不是由它创建的文件，也需要你的授权。\n聊天记录、设置和密钥的存储位置始终不向助手开放，授权也不例外。\n从会话中打开本机文件时，程序和脚本会被拒绝。",
    "Agents read and write in the thread's working folder, and need your leave to go elsewhere.\nThey also need it to change a file that they did not make.\nWhere threads, settings and keys are stored is never open to them, whatever leave they have.\nPrograms and scripts can't be opened from a thread.",
  ],
  tool: ["工具安全", "Tools"],
  toolText: [
    "助手不能运行命令，会修改数据的工具需要你的授权",
    "Agents run no commands, and need your leave for tools that change data",
  ],
  toolFacts: [
    "助手没有命令行，不能在电脑上运行程序。\n连接器中可能修改数据的工具需要你的授权，询问时会显示将要发送的内容。\n技能只是说明文字，其中的脚本不会运行。\n你在表单密码框中填写的内容不会保存，只用于当次回答。",
    "Agents have no command line, and can't start programs.\nA connector's tool that may change data needs your leave. When you are asked, you see what it will be sent.\nSkills are instructions. Scripts in them are not run.\nWhat you type into a form's password field is not stored, and serves one answer only.",
  ],
  network: ["网络安全", "Network"],
  networkText: [
    "会话保存在本机，只向你选择的服务发送所需内容",
    "Threads stay here, and only services of your choice are sent what they need",
  ],
  networkFacts: [
    "会话和文件保存在本机。模型服务只收到回答所需的内容。\n本地服务只接受来自本机的请求，且必须已登录。\nAPI Key 和密码加密保存，不会显示在页面或日志中。\n连接器的登录信息只发送给它所属的服务器。",
    "Threads and files stay on this computer. Models are sent what they need for an answer.\nThe local service only answers this computer, and only who is logged in.\nKeys and passwords are stored encrypted, and appear in no page and no log.\nA connector's login goes to its own server alone.",
  ],
});

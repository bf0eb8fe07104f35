/*
 * Holds the Simplified Chinese wording of what the services say to the user, looked up by the
 * English text. There is no logic here: the Translation type ties the keys to those of the German
 * texts, so a missing or additional key is a type error. The type knows only strings, though, so
 * whether a text is empty or lacks a place is checked by the tests, not by the compiler. Whoever
 * rewords an English text has to change the key here in the same way, character for character,
 * including quotes and the final period.
 */
import type { Translation } from './translation.ts';

/**
 * Names in braces stay in English and must occur as often as in the key, but may move to suit
 * Chinese word order: 'Secret {name} for {server}' becomes '{server} 的机密 {name}'. Some wording
 * recurs and should change everywhere at once: “设置 > 模型” and “设置 > 连接器” point to places in the
 * settings, “本任务内允许” and “始终允许” quote choices offered to the user, and 工作区包 stands for a bundle
 * throughout. Commands, variables and file names remain untranslated because the user has to type
 * or find them literally. The tests expect '世界时钟' for 'World clock'.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing': '该文件不是 ZIP 压缩包，或内容不完整',
  'A skill contains a symbolic link: {path}': '技能中包含符号链接：{path}',
  'The archive is protected with a password': '压缩包受密码保护',
  'The files take more than {size} MB when unpacked': '文件解压后超过 {size} MB',
  'Not every computer can tell these two names apart: {other} and {name}':
    '有些电脑无法区分这两个名称：{other} 和 {name}',
  'There are more than {count} files in it': '其中的文件超过 {count} 个',
  'There is no such connector': '没有这个连接器',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} 已损坏或包含错误。请更正或删除该文件。',
  'The agent backend that comes with Quelix has no such integration.':
    'Quelix 自带的智能体后端不支持此集成。',
  'A skill that comes with Quelix stays': 'Quelix 自带的技能无法删除',
  'Skill not found': '未找到该技能',
  'File not found': '未找到该文件',
  'The archive holds no SKILL.md with a name and a description':
    '压缩包中没有包含名称和描述的 SKILL.md',
  'This is no name of a skill': '该名称不能用作技能名称',
  'These settings were changed in another window. Look at them again.':
    '这些设置已在另一个窗口中更改，请重新查看。',
  'This has been decided already': '此事已有决定',
  'This note no longer exists': '这条笔记已不存在',
  'This note was changed in another window. Look at it again.':
    '这条笔记已在另一个窗口中更改，请重新查看。',
  'A note needs a text': '笔记不能为空',
  'This text is too long for a note': '这段文字太长，无法存为笔记',
  'This memory is full. Archive notes that are no longer needed.':
    '记忆已满。请归档不再需要的笔记。',
  'The Agent Plugin is no longer there': '该 Agent Plugin 已不在原处',
  'For the MCP server {name}': '用于 MCP 服务器 {name}',
  'It is switched off.': '它已被停用。',
  'It names neither a command nor an address.': '既没有指定命令，也没有指定地址。',
  "It runs files of the plugin, which a profile can't carry.":
    '它要运行插件中的文件，而配置无法携带这些文件。',
  'It needs a secret in its command line or address.': '它的命令行或地址中需要机密。',
  'Not every computer allows this name for a file: {path}': '有些电脑不允许使用此文件名：{path}',
  "This is another plugin. It isn't imported with this one.":
    '这是另一个插件，不会随此插件一起导入。',
  'This file is no JSON object.': '此文件不是 JSON 对象。',
  'There is no plugin.json.': '缺少 plugin.json。',
  "This is left out. A Space's profile has no place for it.":
    '此项不会导入：Space 配置中没有它的位置。',
  'It has neither skills nor MCP servers that a Space could use.':
    '其中没有 Space 可用的技能或 MCP 服务器。',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'MCP 服务器 {name} 会在使用者的电脑上运行命令。',
  'It has no name or no description.': '缺少名称或描述。',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    '审阅之后，该 Agent Plugin 发生了更改。请重新选择。',
  "This Agent Plugin can't be converted": '无法转换此 Agent Plugin',
  "The cloud service can't be reached": '无法连接云服务',
  'The cloud answered with HTTP {status}': '云服务返回了 HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    '此工作区包的配置在传输途中被改动。未安装任何内容。',
  '{path} was changed on its way. Nothing was installed.':
    '{path} 在传输途中被改动。未安装任何内容。',
  'This bundle is too large': '此工作区包太大',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} 在这台电脑上被更改过。请重新安装工作区包。',
  "{name} can't be started, so it can't be approved": '{name} 无法启动，因此无法批准',
  'This value was changed meanwhile. Look at it again.': '该值在此期间已更改，请重新查看。',
  "The value can't be found in this computer's secret store": '在这台电脑的机密存储区中未找到该值',
  'Still required: {list}': '仍然缺少：{list}',
  "The MCP server {name} of this Space can't be started.":
    '无法启动此 Space 的 MCP 服务器 {name}。',
  'The MCP server {name} of this Space was changed since you approved it.':
    '此 Space 的 MCP 服务器 {name} 在批准之后发生了更改。',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    '未使用此 Space 的 MCP 服务器 {name}：缺少它需要的机密。',
  'This installation is not known on this computer': '这台电脑上没有此次安装的记录',
  'This installation was changed meanwhile. Look at it again.':
    '此次安装在此期间已更改，请重新查看。',
  'Value of {name}': '{name} 的值',
  'Secret {name} for {server}': '{server} 的机密 {name}',
  'Folder {name}': '文件夹 {name}',
  'Connection to {name}': '与 {name} 的连接',
  'Approval of {name}': '对 {name} 的批准',
  'The Space profile was changed after this review. Review it again.':
    '本次审阅后，Space 配置发生了更改。请重新审阅。',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} 的 {places} 中似乎包含机密。请将其替换为 {placeholder}（可用于“env”和“headers”），然后重新选择该文件。',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    '以下文件是隐藏文件或包含密钥，因此会留在这台电脑上：{list}',
  'This file is too large for a bundle': '此文件太大，无法放入工作区包',
  '{path} was changed after this review. Review it again.':
    '本次审阅后，{path} 发生了更改。请重新审阅。',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    '其他人无法启动 MCP 服务器 {name}，因为它在他们的电脑上可能会运行别的程序。请让它运行工作区包中的文件，或一个版本确切的软件包（如“npx tool@1.2.3”），并且不要使用 PATH、NODE_OPTIONS 之类的变量。',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} 只是被引用，没有连接可提供它的注册表。',
  'This task was interrupted. Resume it to go on.': '此任务已中断。请先继续该任务。',
  'This session has no open task': '此会话没有进行中的任务',
  'This question was answered elsewhere.': '这个问题已在别处得到回答。',
  'The task no longer waits for this answer.': '任务已不再等待这个回答。',
  'This task was not interrupted': '此任务没有中断',
  'Another task is at work in this session': '此会话中已有另一个任务正在进行',
  'The task no longer waits for this decision.': '任务已不再等待这个决定。',
  'The Space profile was changed meanwhile. Look at it again.':
    'Space 配置在此期间已更改，请重新查看。',
  'That folder is already used by another Space.': '该文件夹已被其他 Space 使用。',
  'The permissions were changed meanwhile. Look at them again.': '权限在此期间已更改，请重新查看。',
  'This folder cannot be reached.': '无法访问此文件夹。',
  'This file is too large to be shown': '此文件太大，无法显示',
  'This Git command is not allowed here': '此处不允许使用该 Git 命令',
  'This Git command was not confirmed. Preview it first.': '该 Git 命令未经确认。请先预览。',
  'The Git setting "{setting}" of this folder could make the command do something else':
    '此文件夹的 Git 设置“{setting}”可能会让该命令执行其他操作',
  'Git ended without a reason': 'Git 已结束，未说明原因',
  'The folder of this Space cannot be reached.': '无法访问此 Space 的文件夹。',
  'The Git repository of this folder belongs to another user.': '此文件夹的 Git 仓库属于其他用户。',
  "Git can't read this folder: {reason}": 'Git 无法读取此文件夹：{reason}',
  'This folder is the inside of a Git repository.': '此文件夹位于 Git 仓库的内部目录中。',
  'A merge or another Git operation is not finished here.': '此处有尚未完成的合并或其他 Git 操作。',
  'No branch is checked out in this folder.': '此文件夹未检出任何分支。',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    '此文件夹的 Git 设置“{setting}”使 Quelix 无法保存其中的文件。',
  'Git is too old. Install a newer version.': 'Git 版本过旧。请安装较新的版本。',
  'Git is not installed.': '未安装 Git。',
  'No versions were kept of this task': '没有保留此任务的版本',
  'The files changed since this list of changes was made': '生成此更改列表之后，文件又发生了更改',
  'The versions of this folder are gone': '此文件夹的版本已不存在',
  'Version history needs a Git repository in this folder. Agree to it first.':
    '版本历史需要在此文件夹中建立 Git 仓库。请先同意。',
  'No files have changed': '没有文件发生更改',
  'Version history is off for this Space.': '此 Space 未开启版本历史。',
  'This Space has no folder.': '此 Space 没有文件夹。',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    '此 Space 的文件或版本在此期间已更改，请重新查看。',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    '没有使用模型：只执行了消息中明确写出的操作。其他任务请先在“设置 > 模型”中选择模型。',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    '这里没有可以打开网页的浏览器。桌面应用自带供智能体使用的浏览器。',
  'The model': '模型',
  '{model} has no room left for its answer.': '{model} 已没有空间写回答。',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} 一次只能记住几页内容（{count} 个 token），较长的任务可能会失败。',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    '请在 Ollama 的设置中将“Context length”设为 {count} 或更大，或使用 OLLAMA_CONTEXT_LENGTH={size} 启动它。',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    '请在 LM Studio 中以 {count} 或更大的“Context Length”加载它。',
  'Start its server with a context of {count} tokens or more.':
    '启动其服务器时，请将上下文设为 {count} 个 Token 或更多。',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    '连接器 {name} 的工具太多，模型容纳不下。智能体可使用其中 {count} 个。未包含：{names}',
  '(The model had no room to finish this answer.)': '（模型已达到长度上限，此回答未能写完。）',
  '(The tool call in this answer was not carried out.)': '（此回答中的工具调用未执行。）',
  '(The last change to {file} failed.)': '（对 {file} 的最后一次更改失败。）',
  '(The last change to a file failed.)': '（对文件的最后一次更改失败。）',
  '(The service withheld the rest of this answer because of its content rules.)':
    '（由于服务的内容规则，此回答的其余部分未提供。）',
  'The address of {model} is that of a web page, not of a service for programs.':
    '{model} 的地址是网页地址，不是供程序使用的服务地址。',
  'Complete it in Settings > Models.': '请在“设置 > 模型”中补全。',
  '{model} broke off its answer.': '{model} 的回答中断了。',
  '{model} broke off its answer: {reason}': '{model} 的回答中断了：{reason}',
  "{model} can't be reached at {host}.": '无法通过 {host} 连接 {model}。',
  "{model} can't be reached at {host} ({reason}).": '无法通过 {host} 连接 {model}（{reason}）。',
  'Is it running? Its address is in Settings > Models.':
    '它在运行吗？地址可在“设置 > 模型”中查看。',
  'The service of {model} refused the key ({reason}).': '{model} 的服务拒绝了密钥（{reason}）。',
  'Check it in Settings > Models.': '请在“设置 > 模型”中检查。',
  "The service doesn't know {model} ({reason}).": '该服务没有 {model} 这个模型（{reason}）。',
  'Check its name and address in Settings > Models.': '请在“设置 > 模型”中检查名称和地址。',
  'The service of {model} takes no more requests now ({reason}).':
    '{model} 的服务目前不再接受更多请求（{reason}）。',
  '{model} failed: {reason}': '{model} 出错：{reason}',
  'You are not signed in with your subscription any more.': '订阅登录已失效。',
  'Sign in again in Settings > Models.': '请在“设置 > 模型”中重新登录。',
  '"{address}" is not the address of a service.': '“{address}”不是服务地址。',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} 有回应，但不会调用工具。没有工具，智能体无法工作：请选择其他模型。',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} 在 {count} 秒内没有回应。如果它在这台电脑上运行，可能仍在加载：请稍后再试。',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} 在 {count} 分钟内没有回应。对于运行它的电脑来说，它可能太大了。',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    '智能体在这里无法使用订阅。请在“设置 > 模型”中选择其他模型。',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    '这需要模型，但尚未连接任何模型。请在“设置 > 模型”中选择一个，然后重新发送消息。没有模型时，Quelix 只会执行消息中用英文明确写出的操作，例如“Run `ls`”或“Open https://example.com”。',
  'The remote agent was not done within {count} seconds.': '远程智能体未能在 {count} 秒内完成。',
  'The remote agent failed: {reason}': '远程智能体出错：{reason}',
  '{host} does not answer.': '{host} 没有回应。',
  '{host} is no service of remote agents.': '{host} 不是远程智能体服务。',
  "{host} can't be reached.": '无法连接 {host}。',
  '{host} refused the request: {reason}': '{host} 拒绝了请求：{reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '响应的不是 {host}，而是“{page}”。地址可能有误，或被代理拦截。',
  "{host} can't be reached ({reason}).": '无法连接 {host}（{reason}）。',
  'the proxy refuses the user name or password': '代理拒绝了用户名或密码',
  'Check the key in Settings > Connectors.': '请在“设置 > 连接器”中检查密钥。',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    '没有密钥时，Querit 每天只允许几十次搜索。您可以在“设置 > 连接器”中填写密钥。',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Google 搜索已不再接受新客户，并将从 2027 年 1 月 1 日起对所有人关闭。请在“设置 > 连接器”中选择其他服务。',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    '请在“设置 > 连接器”中检查该应用。如果它是在 {address} 创建的，请设置 QUELIX_LARK_URL={address} 后启动 Quelix。',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} 要求登录。请改为使用以下命令添加本地连接器：{command}',
  'Start an MCP server': '启动 MCP 服务器',
  'Start {name} of this Space?': '要启动此 Space 的 {name} 吗？',
  'Run a command': '运行命令',
  'Run this command?': '要运行此命令吗？',
  "The connector {name} doesn't work: {reason}": '连接器 {name} 无法工作：{reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    '仍在启动的连接器：{names}。准备就绪后，智能体即可使用它们的工具。',
  'Waiting for connectors that are still starting.': '正在等待仍在启动的连接器。',
  'The connector {name} has not started yet.': '连接器 {name} 尚未启动。',
  'There is no value for {names}.': '{names} 没有值。',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} 拒绝了密钥。请更改 {names} 的值，然后重新启动 Quelix。',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} 拒绝了密钥。请删除该连接器，然后使用新密钥重新添加。',
  'Its file with variables cannot be read: {path}': '无法读取它的变量文件：{path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    '您可以在“设置 > 记忆”中写下这条笔记，或在那里开启自动记忆。',
  "{name} isn't installed.": '未安装 {name}。',
  '{name} ended before it was ready.': '{name} 在就绪之前就退出了。',
  'Use {name}': '使用 {name}',
  'Use {name}: {action}?': '要使用 {name} 的“{action}”吗？',
  'Read outside the folder': '读取文件夹之外的内容',
  'Read {path}?': '要读取 {path} 吗？',
  'Line {number}:': '第 {number} 行：',
  'Create a file': '创建文件',
  'Change a file': '更改文件',
  'Create {path}?': '要创建 {path} 吗？',
  'Change {path}?': '要更改 {path} 吗？',
  '… and {count} more lines': '… 还有 {count} 行',
  'Send a Lark message': '发送飞书消息',
  'Send this to the Lark chat {name}?': '要将此内容发送到飞书聊天 {name} 吗？',
  'Keep this note for all your future tasks?': '要保存这条笔记供以后的所有任务使用吗？',
  'Keep this note for future tasks in this Space?': '要保存这条笔记供此 Space 以后的任务使用吗？',
  'Keep this note for this session?': '要保存这条笔记供此会话使用吗？',
  'It may run what agents have written: {files}': '此命令可能会运行智能体编写的文件：{files}',
  'It may run what agents have written: {files} and {count} more':
    '此命令可能会运行智能体编写的文件：{files}，另有 {count} 个',
  'The model thinks: "{reason}"': '模型认为：“{reason}”',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} 无法可靠地判断各个步骤，因此 Quelix 会询问您。',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} 判断步骤的速度太慢，因此 Quelix 会询问您。',
  'A yes for the task covers only this command.': '本任务内的允许仅适用于此命令。',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '“本任务内允许”会再次允许完全相同的命令，即使它使用的文件已更改。',
  'A yes for the task covers only this file.': '本任务内的允许仅适用于此文件。',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    '其他程序可能会自动运行此文件或按其内容行事。本任务内的允许仅适用于此文件。',
  'Let the page on {place} load something from {sites}?':
    '允许 {place} 上的页面从 {sites} 加载内容吗？',
  'A yes for the task covers the whole program of the connector {name}.':
    '本任务内的允许适用于连接器 {name} 的整个程序。',
  'A yes for the task covers all files that it creates.':
    '本任务内的允许适用于任务创建的所有文件。',
  'A yes for the task covers everything in this folder.':
    '本任务内的允许适用于此文件夹中的所有内容。',
  'A yes for the task covers every call of this tool.': '本任务内的允许适用于此工具的每次调用。',
  'A yes for the task covers all tools of this connector that only read.':
    '本任务内的允许适用于此连接器的所有只读工具。',
  'A yes for the task covers all fields at "{around}" on {place}.':
    '本任务内的允许适用于 {place} 上“{around}”中的所有字段。',
  'A yes for the task covers whatever is entered there.':
    '本任务内的允许适用于在那里输入的任何内容。',
  'A yes for the task covers every "{name}" on {place}.':
    '本任务内的允许适用于 {place} 上的每个“{name}”。',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    '本任务内的允许适用于在 {place} 上的选择、排序和搜索。',
  'A yes for the task covers every message to this chat.':
    '本任务内的允许适用于发往此聊天的每条消息。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '“始终允许”也适用于此 Space 以后的任务，直到您选择其他批准模式。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '“始终允许”也适用于此 Space 以后的任务，直到您选择其他批准模式，或命令中的文件、package.json 等文件发生更改。其他文件的更改没有影响。',
  'Use a web page': '操作网页',
  'Click "{name}" on {place}?': '要点击 {place} 上的“{name}”吗？',
  'Click "{name}" at "{around}" on {place}?': '要点击 {place} 上“{around}”处的“{name}”吗？',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    '要点击 {place} 上“{around}”处的第 {number} 个按钮（共 {count} 个）{icon}吗？',
  'Choose "{choice}" at "{name}" on {place}?': '要在 {place} 上的“{name}”中选择“{choice}”吗？',
  'Open an address on {place} that may change something there?':
    '要打开 {place} 上可能会更改内容的网址吗？',
  'Fill in "{name}" on {place}?': '要填写 {place} 上的“{name}”吗？',
  'Fill in and send "{name}" on {place}?': '要填写 {place} 上的“{name}”并提交吗？',
  'Type what you said for {site} into "{name}" on {place}?':
    '要把您提供给 {site} 的内容填入 {place} 上的“{name}”吗？',
  'Open an address on {place} that contains what you said for {site}?':
    '要打开 {place} 上包含您提供给 {site} 的内容的网址吗？',
  'Pass what you said for {site} on to {name}?': '要将您提供给 {site} 的内容转交给 {name} 吗？',
  'Open {place}?': '要打开 {place} 吗？',
  'Open pages on {place} and fill in fields there?': '要打开 {place} 上的页面并填写其中的字段吗？',
  'Answer this question of {place} with OK?': '要用“确定”回答 {place} 的这个问题吗？',
  'Ask the remote agent': '请求远程智能体协助',
  'Send this task to {name}?': '要将此任务发送给 {name} 吗？',
  '{model} gives no answer.': '{model} 没有给出回答。',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    '更大的模型或支持工具调用的模型可能效果更好：请在“设置 > 模型”中选择。',
  'Ask for less at once, or try another model.': '请减少一次要求的内容，或换一个模型试试。',
  'Long task': '长任务',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    '智能体已执行 {count} 步，但尚未完成。要继续吗？',
  "{model} calls its tools in a way that can't be read.": '{model} 调用工具的方式无法识别。',
  'The service of {model} withholds the answer because of its content rules.':
    '由于内容规则，{model} 的服务未提供回答。',
  '{model} uses its tools wrongly ({reason}).': '{model} 使用工具的方式有误（{reason}）。',
  '{model} repeats the same steps without getting any further.':
    '{model} 一直重复相同的步骤，没有进展。',
  '{reason} Trying again.': '{reason} 正在重试。',
  '{reason} The agents go on without the tool {name}.':
    '{reason} 智能体将不使用工具 {name} 继续工作。',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} 正忙于其他回答。智能体正在等待轮到自己。',
  'All browsers are in use. The agent waits until another task ends.':
    '所有浏览器都在使用中。智能体正在等待其他任务结束。',
  '{reason} The agent waits and then goes on by itself.': '{reason} 智能体会等待，然后自动继续。',
  'The e-mail address is not valid': '邮箱地址无效',
  'Password must be at least 8 characters': '密码至少需要 8 个字符',
  'The invitation code is invalid': '邀请码无效',
  'An account with this e-mail address already exists': '该邮箱地址已有账号',
  'The e-mail address or the password is wrong': '邮箱地址或密码错误',
  'Mentions of the app': '提及应用',
  Messages: '消息',
  Reactions: '回应',
  Files: '文件',
  'This time has passed. Choose a later one.': '该时间已过，请选择更晚的时间。',
  'This cloud service runs on your computer only and is not connected to Slack.':
    '此云服务只在这台电脑上运行，未连接 Slack。',
  'The schedule is not valid: {reason}': '计划无效：{reason}',
  'The header pattern is not valid: {pattern}': '请求头匹配规则无效：{pattern}',
  'There is no bundle of this name': '没有使用此名称的工作区包',
  '"{name}" can\'t be the name of a bundle': '“{name}”不能用作工作区包的名称',
  'Another Space has published a bundle of this name': '其他 Space 已发布同名的工作区包',
  'There is no such bundle': '没有这个工作区包',
  'There is no such version': '没有这个版本',
  'This profile belongs to another bundle': '此配置属于其他工作区包',
  'A published version never changes': '已发布的版本不会再更改',
  "The profile doesn't name {path}": '配置中没有提到 {path}',
  '{path} was changed meanwhile. Publish again.': '{path} 在此期间已更改。请重新发布。',
  'The bundle has become too large': '工作区包已变得太大',
  'This is not what was reviewed. Review the bundle again.':
    '这与审阅过的内容不一致。请重新审阅工作区包。',
  'The file {path} is missing': '缺少文件 {path}',
  'There is no published version with this handle, or it is private':
    '没有使用此标识的已发布版本，或该版本不公开',
  'This bundle was changed meanwhile. Review it again.': '此工作区包在此期间已更改。请重新审阅。',
  'The profile was changed meanwhile. Review it again.': '配置在此期间已更改。请重新审阅。',
  'This request has expired': '此请求已过期',
  'Start again in Quelix.': '请在 Quelix 中重新开始。',
  'May Quelix use your {name}?': '允许 Quelix 使用“{name}”吗？',
  'Your agents could then use it for {user}: {rights}.':
    '允许后，智能体可以代表 {user} 使用：{rights}。',
  Allow: '允许',
  Refuse: '拒绝',
  Connected: '已连接',
  'You can close this page and go back to Quelix.': '现在可以关闭此页面并返回 Quelix。',
  'Not connected': '未连接',
  'Quelix may not use it. You can close this page.': 'Quelix 不能使用它。现在可以关闭此页面。',
  "{name} can't be connected in this way": '无法以这种方式连接 {name}',
  'This service has no sign-in': '此服务没有登录功能',
  Connectors: '连接器',
  Notebook: '笔记本',
  'Notes that your agents keep for you from one task to the next.':
    '智能体保存的笔记，换了任务也能继续使用。',
  'Add a note': '添加笔记',
  'Read the notes': '读取笔记',
  'Remove a note': '移除笔记',
  'Notice board': '公告板',
  'Notices for everybody on this computer who knows the key of the board.':
    '给这台电脑上所有知道公告板密钥的人看的公告。',
  'Key of the board': '公告板密钥',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    '自行设置一个至少 {count} 个字符的密钥，或填写他人提供的密钥。',
  'The key needs at least {count} characters': '密钥至少需要 {count} 个字符',
  'Post a notice': '发布公告',
  'Read the notices': '读取公告',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    '向指定的地址发送消息，例如智能家居系统的地址。',
  Address: '地址',
  'Gets {"text": "…"} by POST.': '以 POST 方式接收 {"text": "…"}。',
  Token: '令牌',
  'Sent as a bearer token.': '作为 Bearer 令牌发送。',
  'The address must begin with http:// or https://': '地址必须以 http:// 或 https:// 开头',
  'Send a message': '发送消息',
  'World clock': '世界时钟',
  'Tells the date and the time anywhere in the world.': '查询世界各地的日期和时间。',
  'Tell the time': '查询时间',
  'Task not found': '未找到该任务',
  'This link is invalid': '此链接无效',
  'The steps of this task are not on this service': '此服务上没有该任务的步骤',
  'Space not found': '未找到该 Space',
  'Project not found': '未找到该会话',
  'This session was deleted': '此会话已被删除',
  'The changes are already in the Space': '更改已写入 Space',
  'The desktop is not connected': '桌面端未连接',
  'This link leads to another session': '此链接属于其他会话',
  'Nothing has begun yet': '尚未开始任何任务',
  'This link was revoked or has expired': '此链接已被撤销或已过期',
  'Sign in first': '请先登录',
  'Standalone (no model)': '无云端（没有模型）',
  'This cloud service has no sign-in for {name}': '此云服务不支持登录 {name}',
  'The service failed to handle this request': '服务未能处理此请求',
  'No Chromium browser was found on this computer': '在这台电脑上未找到基于 Chromium 的浏览器',
  'The browser did not answer on port {port}': '浏览器未在端口 {port} 上响应',
  'A browser needs a display, and there is none here': '浏览器需要图形界面，而此处没有',
  'The browser ended at once': '浏览器刚启动就退出了',
  '(no output)': '（无输出）',
  'Exit code: {code}': '退出代码：{code}',
  'none, it was ended by a signal': '无，由信号终止',
  'Ended after {count} seconds.': '{count} 秒后终止。',
  'All of the output is in {path}': '完整输出见 {path}',
  '… The rest of the output is not shown.': '… 其余输出不再显示。',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git 已被中断。如果之后它提示存在锁定，请删除 {path}',
  'It needs task {id}, which failed.': '它需要任务 {id} 的结果，但该任务失败了。',
  'This name is too long for this computer: {name}': '此名称过长，这台电脑无法使用：{name}',
  'The disk is full. Free some space and try again.': '磁盘已满。请腾出一些空间，然后重试。',
  'The disk has too little free space for these changes. Free some and try again.':
    '磁盘可用空间不足，无法保存这些更改。请腾出一些空间，然后重试。',
  'The disk is read-only. Allow writing to it, and try again.':
    '磁盘是只读的。请允许写入，然后重试。',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix 无权访问 {name}。请检查权限，然后重试。',
  '{name} is open in another program. Close it there, and try again.':
    '{name} 已在其他程序中打开。请在那里将其关闭，然后重试。',
  'Not found': '未找到',
  '{name} already exists': '{name} 已存在',
  "This can't be done while the installation is {state}":
    '安装处于当前状态（{state}）时无法执行此操作',
};

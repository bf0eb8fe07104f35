import type { Translation } from './translation.ts';

export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing': '該檔案不是 ZIP 壓縮檔，或內容不完整',
  'A skill contains a symbolic link: {path}': '技能中包含符號連結：{path}',
  'The archive is protected with a password': '壓縮檔受密碼保護',
  'The files take more than {size} MB when unpacked': '檔案解壓縮後超過 {size} MB',
  'Not every computer can tell these two names apart: {other} and {name}':
    '有些電腦無法區分這兩個名稱：{other} 和 {name}',
  'There are more than {count} files in it': '其中的檔案超過 {count} 個',
  'There is no such connector': '沒有這個連接器',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} 已損毀或包含錯誤。請更正或刪除該檔案。',
  'The agent backend that comes with Quelix has no such integration.':
    'Quelix 內附的智能體後端不支援這項整合。',
  'A skill that comes with Quelix stays': 'Quelix 內附的技能無法刪除',
  'Skill not found': '找不到該技能',
  'File not found': '找不到該檔案',
  'The archive holds no SKILL.md with a name and a description':
    '壓縮檔中沒有包含名稱和描述的 SKILL.md',
  'This is no name of a skill': '該名稱不能當作技能名稱',
  'These settings were changed in another window. Look at them again.':
    '這些設定已在另一個視窗中變更，請重新檢視。',
  'This has been decided already': '這件事已有決定',
  'This note no longer exists': '這條筆記已不存在',
  'This note was changed in another window. Look at it again.':
    '這條筆記已在另一個視窗中變更，請重新檢視。',
  'A note needs a text': '筆記不能是空的',
  'This text is too long for a note': '這段文字太長，無法存成筆記',
  'This memory is full. Archive notes that are no longer needed.':
    '記憶已滿。請歸檔不再需要的筆記。',
  'The Agent Plugin is no longer there': '該 Agent Plugin 已不在原處',
  'For the MCP server {name}': '用於 MCP 伺服器 {name}',
  'It is switched off.': '它已停用。',
  'It names neither a command nor an address.': '沒有指定指令，也沒有指定位址。',
  "It runs files of the plugin, which a profile can't carry.":
    '它要執行外掛程式中的檔案，而設定檔無法包含這些檔案。',
  'It needs a secret in its command line or address.': '它的指令列或位址中需要機密。',
  'Not every computer allows this name for a file: {path}': '有些電腦不允許使用此檔案名稱：{path}',
  "This is another plugin. It isn't imported with this one.":
    '這是另一個外掛程式，不會隨這個外掛程式一起匯入。',
  'This file is no JSON object.': '此檔案不是 JSON 物件。',
  'There is no plugin.json.': '缺少 plugin.json。',
  "This is left out. A Space's profile has no place for it.":
    '此項不會匯入：Space 設定檔中沒有它的位置。',
  'It has neither skills nor MCP servers that a Space could use.':
    '其中沒有 Space 可用的技能或 MCP 伺服器。',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'MCP 伺服器 {name} 會在使用者的電腦上執行指令。',
  'It has no name or no description.': '缺少名稱或描述。',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    '審閱之後，該 Agent Plugin 有所變更。請重新選擇。',
  "This Agent Plugin can't be converted": '無法轉換此 Agent Plugin',
  "The cloud service can't be reached": '無法連線到雲端服務',
  'The cloud answered with HTTP {status}': '雲端服務傳回了 HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    '此工作區套件的設定檔在傳輸途中遭到變更。未安裝任何內容。',
  '{path} was changed on its way. Nothing was installed.':
    '{path} 在傳輸途中遭到變更。未安裝任何內容。',
  'This bundle is too large': '此工作區套件太大',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} 在這台電腦上變更過。請重新安裝工作區套件。',
  "{name} can't be started, so it can't be approved": '{name} 無法啟動，因此無法批准',
  'This value was changed meanwhile. Look at it again.': '該值在這段期間已變更，請重新檢視。',
  "The value can't be found in this computer's secret store": '在這台電腦的機密儲存區中找不到該值',
  'Still required: {list}': '仍然缺少：{list}',
  "The MCP server {name} of this Space can't be started.":
    '無法啟動此 Space 的 MCP 伺服器 {name}。',
  'The MCP server {name} of this Space was changed since you approved it.':
    '此 Space 的 MCP 伺服器 {name} 在批准之後有所變更。',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    '未使用此 Space 的 MCP 伺服器 {name}：缺少它需要的機密。',
  'This installation is not known on this computer': '這台電腦上沒有這次安裝的記錄',
  'This installation was changed meanwhile. Look at it again.':
    '這次安裝在這段期間已變更，請重新檢視。',
  'Value of {name}': '{name} 的值',
  'Secret {name} for {server}': '{server} 的機密 {name}',
  'Folder {name}': '資料夾 {name}',
  'Connection to {name}': '與 {name} 的連線',
  'Approval of {name}': '對 {name} 的批准',
  'The Space profile was changed after this review. Review it again.':
    '這次審閱之後，Space 設定檔有所變更。請重新審閱。',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} 的 {places} 中似乎包含機密。請將其替換為 {placeholder}（可用於「env」和「headers」），然後重新選擇該檔案。',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    '以下檔案是隱藏檔案或包含金鑰，因此會留在這部電腦上：{list}',
  'This file is too large for a bundle': '此檔案太大，無法放入工作區套件',
  '{path} was changed after this review. Review it again.':
    '這次審閱之後，{path} 有所變更。請重新審閱。',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    '其他人無法啟動 MCP 伺服器 {name}，因為它在他們的電腦上可能會執行別的程式。請讓它執行工作區套件中的檔案，或一個版本確切的套件（如「npx tool@1.2.3」），並且不要使用 PATH、NODE_OPTIONS 之類的變數。',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} 只是被參照，沒有連接可提供它的登錄庫。',
  'This task was interrupted. Resume it to go on.': '此任務已中斷。請先還原該任務。',
  'This session has no open task': '此工作階段沒有進行中的任務',
  'This question was answered elsewhere.': '這個問題已在別處得到回答。',
  'The task no longer waits for this answer.': '任務已不再等待這個回答。',
  'This task was not interrupted': '此任務沒有中斷',
  'Another task is at work in this session': '此工作階段中已有另一個任務正在進行',
  'The task no longer waits for this decision.': '任務已不再等待這個決定。',
  'The Space profile was changed meanwhile. Look at it again.':
    'Space 設定檔在這段期間已變更，請重新檢視。',
  'That folder is already used by another Space.': '另一個 Space 已在使用該資料夾。',
  'The permissions were changed meanwhile. Look at them again.':
    '權限在這段期間已變更，請重新檢視。',
  'This folder cannot be reached.': '無法存取此資料夾。',
  'This file is too large to be shown': '此檔案太大，無法顯示',
  'This Git command is not allowed here': '這裡不允許使用該 Git 指令',
  'This Git command was not confirmed. Preview it first.': '該 Git 指令未經確認。請先預覽。',
  'The Git setting "{setting}" of this folder could make the command do something else':
    '此資料夾的 Git 設定「{setting}」可能會讓該指令執行其他操作',
  'Git ended without a reason': 'Git 已結束，未說明原因',
  'The folder of this Space cannot be reached.': '無法存取此 Space 的資料夾。',
  'The Git repository of this folder belongs to another user.':
    '此資料夾的 Git 存放庫屬於其他使用者。',
  "Git can't read this folder: {reason}": 'Git 無法讀取此資料夾：{reason}',
  'This folder is the inside of a Git repository.': '此資料夾位於 Git 存放庫的內部目錄中。',
  'A merge or another Git operation is not finished here.': '這裡有尚未完成的合併或其他 Git 操作。',
  'No branch is checked out in this folder.': '此資料夾未簽出任何分支。',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    '此資料夾的 Git 設定「{setting}」使 Quelix 無法儲存其中的檔案。',
  'Git is too old. Install a newer version.': 'Git 版本過舊。請安裝較新的版本。',
  'Git is not installed.': '尚未安裝 Git。',
  'No versions were kept of this task': '沒有保留此任務的版本',
  'The files changed since this list of changes was made': '產生此變更清單之後，檔案又有所變更',
  'The versions of this folder are gone': '此資料夾的版本已不存在',
  'Version history needs a Git repository in this folder. Agree to it first.':
    '版本記錄需要在此資料夾中建立 Git 存放庫。請先同意。',
  'No files have changed': '沒有檔案變更',
  'Version history is off for this Space.': '此 Space 未開啟版本記錄。',
  'This Space has no folder.': '此 Space 沒有資料夾。',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    '此 Space 的檔案或版本在這段期間已變更，請重新檢視。',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    '沒有使用模型：只執行了訊息中明確寫出的操作。其他任務請先在「設定 > 模型」中選擇模型。',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    '這裡沒有可以開啟網頁的瀏覽器。桌面應用程式內附供智能體使用的瀏覽器。',
  'The model': '模型',
  '{model} has no room left for its answer.': '{model} 已沒有空間寫回答。',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} 一次只能記住幾頁內容（{count} 個 token），較長的任務可能會失敗。',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    '請在 Ollama 的設定中將「Context length」設為 {count} 或更大，或以 OLLAMA_CONTEXT_LENGTH={size} 啟動它。',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    '請在 LM Studio 中以 {count} 或更大的「Context Length」載入它。',
  'Start its server with a context of {count} tokens or more.':
    '啟動其伺服器時，請將上下文設為 {count} 個 Token 或更多。',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    '連接器 {name} 的工具太多，模型容納不下。智能體可使用其中 {count} 個。未包含：{names}',
  '(The model had no room to finish this answer.)': '（模型已達長度上限，此回答未能寫完。）',
  '(The tool call in this answer was not carried out.)': '（此回答中的工具呼叫並未執行。）',
  '(The last change to {file} failed.)': '（對 {file} 的最後一次變更失敗。）',
  '(The last change to a file failed.)': '（對檔案的最後一次變更失敗。）',
  '(The service withheld the rest of this answer because of its content rules.)':
    '（由於服務的內容規則，此回答的其餘部分未提供。）',
  'The address of {model} is that of a web page, not of a service for programs.':
    '{model} 的位址是網頁位址，不是供程式使用的服務位址。',
  'Complete it in Settings > Models.': '請在「設定 > 模型」中補齊。',
  '{model} broke off its answer.': '{model} 的回答中斷了。',
  '{model} broke off its answer: {reason}': '{model} 的回答中斷了：{reason}',
  "{model} can't be reached at {host}.": '無法透過 {host} 連線到 {model}。',
  "{model} can't be reached at {host} ({reason}).": '無法透過 {host} 連線到 {model}（{reason}）。',
  'Is it running? Its address is in Settings > Models.':
    '它正在執行嗎？位址可在「設定 > 模型」中檢視。',
  'The service of {model} refused the key ({reason}).': '{model} 的服務拒絕了金鑰（{reason}）。',
  'Check it in Settings > Models.': '請在「設定 > 模型」中檢查。',
  "The service doesn't know {model} ({reason}).": '該服務沒有 {model} 這個模型（{reason}）。',
  'Check its name and address in Settings > Models.': '請在「設定 > 模型」中檢查名稱和位址。',
  'The service of {model} takes no more requests now ({reason}).':
    '{model} 的服務目前不再接受更多要求（{reason}）。',
  '{model} failed: {reason}': '{model} 發生錯誤：{reason}',
  'You are not signed in with your subscription any more.': '訂閱登入已失效。',
  'Sign in again in Settings > Models.': '請在「設定 > 模型」中重新登入。',
  '"{address}" is not the address of a service.': '「{address}」不是服務位址。',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} 有回應，但不會呼叫工具。沒有工具，智能體無法工作：請選擇其他模型。',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} 在 {count} 秒內沒有回應。如果它在這台電腦上執行，可能仍在載入：請稍後再試。',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} 在 {count} 分鐘內沒有回應。對於執行它的電腦來說，它可能太大了。',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    '智能體在這裡無法使用訂閱。請在「設定 > 模型」中選擇其他模型。',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    '這需要模型，但尚未連接任何模型。請在「設定 > 模型」中選擇一個，然後重新傳送訊息。沒有模型時，Quelix 只會執行訊息中用英文明確寫出的操作，例如「Run `ls`」或「Open https://example.com」。',
  'The remote agent was not done within {count} seconds.': '遠端智能體未能在 {count} 秒內完成。',
  'The remote agent failed: {reason}': '遠端智能體發生錯誤：{reason}',
  '{host} does not answer.': '{host} 沒有回應。',
  '{host} is no service of remote agents.': '{host} 不是遠端智能體服務。',
  "{host} can't be reached.": '無法連線到 {host}。',
  '{host} refused the request: {reason}': '{host} 拒絕了要求：{reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '回應的不是 {host}，而是「{page}」。位址可能有誤，或遭代理伺服器封鎖。',
  "{host} can't be reached ({reason}).": '無法連線至 {host}（{reason}）。',
  'the proxy refuses the user name or password': '代理拒絕了使用者名稱或密碼',
  'Check the key in Settings > Connectors.': '請在「設定 > 連接器」中檢查金鑰。',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    '沒有金鑰時，Querit 每天只允許幾十次搜尋。您可以在「設定 > 連接器」中填寫金鑰。',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Google 搜尋已不再接受新客戶，並將自 2027 年 1 月 1 日起對所有人關閉。請在「設定 > 連接器」中選擇其他服務。',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    '請在「設定 > 連接器」中檢查該應用程式。如果它是在 {address} 建立的，請設定 QUELIX_LARK_URL={address} 後再啟動 Quelix。',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} 要求登入。請改用以下指令新增本機連接器：{command}',
  'Start an MCP server': '啟動 MCP 伺服器',
  'Start {name} of this Space?': '要啟動此 Space 的 {name} 嗎？',
  'Run a command': '執行指令',
  'Run this command?': '要執行此指令嗎？',
  "The connector {name} doesn't work: {reason}": '連接器 {name} 無法運作：{reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    '仍在啟動的連接器：{names}。準備就緒後，智能體即可使用它們的工具。',
  'Waiting for connectors that are still starting.': '正在等待仍在啟動的連接器。',
  'The connector {name} has not started yet.': '連接器 {name} 尚未啟動。',
  'There is no value for {names}.': '{names} 沒有值。',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} 拒絕了金鑰。請變更 {names} 的值，然後重新啟動 Quelix。',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} 拒絕了金鑰。請刪除該連接器，然後使用新金鑰重新新增。',
  'Its file with variables cannot be read: {path}': '無法讀取它的變數檔案：{path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    '您可以在「設定 > 記憶」中寫下這則筆記，或在那裡開啟自動記憶。',
  "{name} isn't installed.": '尚未安裝 {name}。',
  '{name} ended before it was ready.': '{name} 在就緒之前就結束了。',
  'Use {name}': '使用 {name}',
  'Use {name}: {action}?': '要使用 {name} 的「{action}」嗎？',
  'Read outside the folder': '讀取資料夾以外的內容',
  'Read {path}?': '要讀取 {path} 嗎？',
  'Line {number}:': '第 {number} 行：',
  'Create a file': '建立檔案',
  'Change a file': '變更檔案',
  'Create {path}?': '要建立 {path} 嗎？',
  'Change {path}?': '要變更 {path} 嗎？',
  '… and {count} more lines': '… 還有 {count} 行',
  'Send a Lark message': '傳送飛書訊息',
  'Send this to the Lark chat {name}?': '要將此內容傳送到飛書聊天室 {name} 嗎？',
  'Keep this note for all your future tasks?': '要儲存這則筆記供以後的所有任務使用嗎？',
  'Keep this note for future tasks in this Space?': '要儲存這則筆記供此 Space 以後的任務使用嗎？',
  'Keep this note for this session?': '要儲存這則筆記供此工作階段使用嗎？',
  'It may run what agents have written: {files}': '此指令可能會執行智能體編寫的檔案：{files}',
  'It may run what agents have written: {files} and {count} more':
    '此指令可能會執行智能體編寫的檔案：{files}，另有 {count} 個',
  'The model thinks: "{reason}"': '模型認為：「{reason}」',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} 無法可靠地判斷各個步驟，因此 Quelix 會詢問您。',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} 判斷步驟的速度太慢，因此 Quelix 會詢問您。',
  'A yes for the task covers only this command.': '對此任務的允許僅適用於此指令。',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '「允許此任務」會再次允許完全相同的指令，即使它使用的檔案已變更。',
  'A yes for the task covers only this file.': '對此任務的允許僅適用於此檔案。',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    '其他程式可能會自動執行此檔案或依其內容行事。對此任務的允許僅適用於此檔案。',
  'Let the page on {place} load something from {sites}?':
    '允許 {place} 上的頁面從 {sites} 載入內容嗎？',
  'A yes for the task covers the whole program of the connector {name}.':
    '對此任務的允許適用於連接器 {name} 的整個程式。',
  'A yes for the task covers all files that it creates.':
    '對此任務的允許適用於任務建立的所有檔案。',
  'A yes for the task covers everything in this folder.':
    '對此任務的允許適用於此資料夾中的所有內容。',
  'A yes for the task covers every call of this tool.': '對此任務的允許適用於此工具的每次呼叫。',
  'A yes for the task covers all tools of this connector that only read.':
    '對此任務的允許適用於此連接器的所有唯讀工具。',
  'A yes for the task covers all fields at "{around}" on {place}.':
    '對此任務的允許適用於 {place} 上「{around}」中的所有欄位。',
  'A yes for the task covers whatever is entered there.':
    '對此任務的允許適用於在那裡輸入的任何內容。',
  'A yes for the task covers every "{name}" on {place}.':
    '對此任務的允許適用於 {place} 上的每個「{name}」。',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    '對此任務的允許適用於在 {place} 上的選擇、排序和搜尋。',
  'A yes for the task covers every message to this chat.':
    '對此任務的允許適用於傳送到此聊天室的每則訊息。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '「一律允許」也適用於此 Space 以後的任務，直到您選擇其他批准模式。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '「一律允許」也適用於此 Space 以後的任務，直到您選擇其他批准模式，或指令中的檔案、package.json 等檔案有變更。其他檔案的變更沒有影響。',
  'Use a web page': '操作網頁',
  'Click "{name}" on {place}?': '要按一下 {place} 上的「{name}」嗎？',
  'Click "{name}" at "{around}" on {place}?': '要按一下 {place} 上「{around}」處的「{name}」嗎？',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    '要按一下 {place} 上「{around}」處的第 {number} 個按鈕（共 {count} 個）{icon}嗎？',
  'Choose "{choice}" at "{name}" on {place}?': '要在 {place} 上的「{name}」中選擇「{choice}」嗎？',
  'Open an address on {place} that may change something there?':
    '要開啟 {place} 上可能會變更內容的網址嗎？',
  'Fill in "{name}" on {place}?': '要填寫 {place} 上的「{name}」嗎？',
  'Fill in and send "{name}" on {place}?': '要填寫 {place} 上的「{name}」並送出嗎？',
  'Type what you said for {site} into "{name}" on {place}?':
    '要把您提供給 {site} 的內容填入 {place} 上的「{name}」嗎？',
  'Open an address on {place} that contains what you said for {site}?':
    '要開啟 {place} 上包含您提供給 {site} 的內容的網址嗎？',
  'Pass what you said for {site} on to {name}?': '要將您提供給 {site} 的內容轉交給 {name} 嗎？',
  'Open {place}?': '要開啟 {place} 嗎？',
  'Open pages on {place} and fill in fields there?': '要開啟 {place} 上的頁面並填寫其中的欄位嗎？',
  'Answer this question of {place} with OK?': '要用「確定」回答 {place} 的這個問題嗎？',
  'Ask the remote agent': '請遠端智能體協助',
  'Send this task to {name}?': '要將此任務傳送給 {name} 嗎？',
  '{model} gives no answer.': '{model} 沒有給出回答。',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    '更大的模型或支援工具呼叫的模型可能效果更好：請在「設定 > 模型」中選擇。',
  'Ask for less at once, or try another model.': '請減少一次要求的內容，或換一個模型試試。',
  'Long task': '長任務',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    '智能體已執行 {count} 個步驟，但尚未完成。要繼續嗎？',
  "{model} calls its tools in a way that can't be read.": '{model} 呼叫工具的方式無法辨識。',
  'The service of {model} withholds the answer because of its content rules.':
    '由於內容規則，{model} 的服務未提供回答。',
  '{model} uses its tools wrongly ({reason}).': '{model} 使用工具的方式有誤（{reason}）。',
  '{model} repeats the same steps without getting any further.':
    '{model} 一直重複相同的步驟，沒有進展。',
  '{reason} Trying again.': '{reason} 正在重試。',
  '{reason} The agents go on without the tool {name}.':
    '{reason} 智能體將不使用工具 {name} 繼續工作。',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} 正忙於其他回答。智能體正在等候輪到自己。',
  'All browsers are in use. The agent waits until another task ends.':
    '所有瀏覽器都在使用中。智能體正在等候其他任務結束。',
  '{reason} The agent waits and then goes on by itself.': '{reason} 智能體會等待，然後自動繼續。',
  'The e-mail address is not valid': '電子郵件地址無效',
  'Password must be at least 8 characters': '密碼至少需要 8 個字元',
  'The invitation code is invalid': '邀請碼無效',
  'An account with this e-mail address already exists': '該電子郵件地址已有帳號',
  'The e-mail address or the password is wrong': '電子郵件地址或密碼錯誤',
  'Mentions of the app': '提及應用程式',
  Messages: '訊息',
  Reactions: '回應',
  Files: '檔案',
  'This time has passed. Choose a later one.': '這個時間已過，請選擇較晚的時間。',
  'This cloud service runs on your computer only and is not connected to Slack.':
    '此雲端服務只在這台電腦上執行，未連接 Slack。',
  'The schedule is not valid: {reason}': '計劃無效：{reason}',
  'The header pattern is not valid: {pattern}': '標頭比對規則無效：{pattern}',
  'There is no bundle of this name': '沒有使用此名稱的工作區套件',
  '"{name}" can\'t be the name of a bundle': '「{name}」不能當作工作區套件的名稱',
  'Another Space has published a bundle of this name': '另一個 Space 已發布同名的工作區套件',
  'There is no such bundle': '沒有這個工作區套件',
  'There is no such version': '沒有這個版本',
  'This profile belongs to another bundle': '此設定檔屬於其他工作區套件',
  'A published version never changes': '已發布的版本不會再變更',
  "The profile doesn't name {path}": '設定檔中沒有提到 {path}',
  '{path} was changed meanwhile. Publish again.': '{path} 在這段期間已變更。請重新發布。',
  'The bundle has become too large': '工作區套件已變得太大',
  'This is not what was reviewed. Review the bundle again.':
    '這與審閱過的內容不一致。請重新審閱工作區套件。',
  'The file {path} is missing': '缺少檔案 {path}',
  'There is no published version with this handle, or it is private':
    '沒有使用此代碼的已發布版本，或該版本不公開',
  'This bundle was changed meanwhile. Review it again.':
    '此工作區套件在這段期間已變更。請重新審閱。',
  'The profile was changed meanwhile. Review it again.': '設定檔在這段期間已變更。請重新審閱。',
  'This request has expired': '此要求已過期',
  'Start again in Quelix.': '請在 Quelix 中重新開始。',
  'May Quelix use your {name}?': '允許 Quelix 使用「{name}」嗎？',
  'Your agents could then use it for {user}: {rights}.':
    '允許後，智能體可以代表 {user} 使用：{rights}。',
  Allow: '允許',
  Refuse: '拒絕',
  Connected: '已連接',
  'You can close this page and go back to Quelix.': '現在可以關閉此頁面並返回 Quelix。',
  'Not connected': '未連接',
  'Quelix may not use it. You can close this page.': 'Quelix 不能使用它。現在可以關閉此頁面。',
  "{name} can't be connected in this way": '無法以這種方式連接 {name}',
  'This service has no sign-in': '此服務沒有登入功能',
  Connectors: '連接器',
  Notebook: '筆記本',
  'Notes that your agents keep for you from one task to the next.':
    '智能體保存的筆記，換了任務也能繼續使用。',
  'Add a note': '新增筆記',
  'Read the notes': '讀取筆記',
  'Remove a note': '移除筆記',
  'Notice board': '公布欄',
  'Notices for everybody on this computer who knows the key of the board.':
    '給這台電腦上所有知道公布欄金鑰的人看的公告。',
  'Key of the board': '公布欄金鑰',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    '自行設定至少 {count} 個字元的金鑰，或填寫他人提供的金鑰。',
  'The key needs at least {count} characters': '金鑰至少需要 {count} 個字元',
  'Post a notice': '張貼公告',
  'Read the notices': '讀取公告',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    '將訊息傳送到指定的位址，例如智慧家庭系統的位址。',
  Address: '位址',
  'Gets {"text": "…"} by POST.': '以 POST 方式接收 {"text": "…"}。',
  Token: '權杖',
  'Sent as a bearer token.': '以 Bearer 權杖傳送。',
  'The address must begin with http:// or https://': '位址必須以 http:// 或 https:// 開頭',
  'Send a message': '傳送訊息',
  'World clock': '世界時鐘',
  'Tells the date and the time anywhere in the world.': '查詢世界各地的日期和時間。',
  'Tell the time': '查詢時間',
  'Task not found': '找不到該任務',
  'This link is invalid': '此連結無效',
  'The steps of this task are not on this service': '此服務上沒有該任務的步驟',
  'Space not found': '找不到該 Space',
  'Project not found': '找不到該工作階段',
  'This session was deleted': '此工作階段已被刪除',
  'The changes are already in the Space': '變更已寫入 Space',
  'The desktop is not connected': '桌面端未連線',
  'This link leads to another session': '此連結屬於其他工作階段',
  'Nothing has begun yet': '尚未開始任何任務',
  'This link was revoked or has expired': '此連結已撤銷或已過期',
  'Sign in first': '請先登入',
  'Standalone (no model)': '無雲端（沒有模型）',
  'This cloud service has no sign-in for {name}': '此雲端服務不支援登入 {name}',
  'The service failed to handle this request': '服務未能處理此要求',
  'No Chromium browser was found on this computer': '在這台電腦上找不到以 Chromium 為基礎的瀏覽器',
  'The browser did not answer on port {port}': '瀏覽器未在連接埠 {port} 上回應',
  'A browser needs a display, and there is none here': '瀏覽器需要圖形介面，而這裡沒有',
  'The browser ended at once': '瀏覽器剛啟動就結束了',
  '(no output)': '（無輸出）',
  'Exit code: {code}': '結束代碼：{code}',
  'none, it was ended by a signal': '無，由訊號終止',
  'Ended after {count} seconds.': '{count} 秒後終止。',
  'All of the output is in {path}': '完整輸出請見 {path}',
  '… The rest of the output is not shown.': '… 其餘輸出不再顯示。',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git 已被中斷。如果之後它回報有鎖定，請刪除 {path}',
  'It needs task {id}, which failed.': '它需要任務 {id} 的結果，但該任務失敗了。',
  'This name is too long for this computer: {name}': '此名稱過長，這台電腦無法使用：{name}',
  'The disk is full. Free some space and try again.': '磁碟已滿。請騰出一些空間，然後再試一次。',
  'The disk has too little free space for these changes. Free some and try again.':
    '磁碟可用空間不足，無法儲存這些變更。請騰出一些空間，然後再試一次。',
  'The disk is read-only. Allow writing to it, and try again.':
    '磁碟是唯讀的。請允許寫入，然後再試一次。',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix 無權存取 {name}。請檢查權限，然後再試一次。',
  '{name} is open in another program. Close it there, and try again.':
    '{name} 已在其他程式中開啟。請在該程式中關閉，然後再試一次。',
  'Not found': '找不到',
  '{name} already exists': '{name} 已存在',
  "This can't be done while the installation is {state}":
    '安裝處於目前狀態（{state}）時無法執行此操作',
};

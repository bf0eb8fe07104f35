/*
 * Supplies the Japanese wording of the program's messages as one constant object, with no logic of
 * its own. The English sentence itself is the key and the Japanese sentence is the value, so the
 * English wording doubles as the identifier of a message. Names in braces, such as {path} or
 * {count}, stand in key and value alike and mark where a concrete value belongs. The entries range
 * from errors and approval questions to button labels and short fragments. The Translation type is
 * imported for checking only, so the import leaves nothing behind at run time.
 */
import type { Translation } from './translation.ts';

/**
 * A key must match its English message character for character, so rewording the English means
 * changing the key here too. Keep placeholder names untranslated, but move them freely as Japanese
 * grammar needs: 'Click "{name}" at "{around}" on {place}?' puts {place} first, then {around},
 * then {name}. Braces don't always mark a placeholder: 'Gets {"text": "…"} by POST.' shows literal
 * JSON. Text that the user must type or find exactly, such as "Run `ls`", "Context length" or
 * OLLAMA_CONTEXT_LENGTH, stays in English within the Japanese. TypeScript rejects a key that is
 * written twice in this literal.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'ZIP アーカイブではないか、ファイルの一部が欠けています',
  'A skill contains a symbolic link: {path}': 'スキルにシンボリックリンクが含まれています：{path}',
  'The archive is protected with a password': 'アーカイブはパスワードで保護されています',
  'The files take more than {size} MB when unpacked':
    '展開後のファイルの合計が {size} MB を超えます',
  'Not every computer can tell these two names apart: {other} and {name}':
    '次の 2 つの名前を区別できないコンピューターがあります：{other} と {name}',
  'There are more than {count} files in it': '{count} 件を超えるファイルが含まれています',
  'There is no such connector': 'このコネクタはありません',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} が破損しているか、誤りがあります。修正するか、削除してください。',
  'The agent backend that comes with Quelix has no such integration.':
    'Quelix に付属するエージェントのバックエンドは、この連携に対応していません。',
  'A skill that comes with Quelix stays': 'Quelix に付属するスキルは削除できません',
  'Skill not found': 'スキルが見つかりません',
  'File not found': 'ファイルが見つかりません',
  'The archive holds no SKILL.md with a name and a description':
    '名前と説明のある SKILL.md がアーカイブにありません',
  'This is no name of a skill': 'この名前はスキルに使えません',
  'These settings were changed in another window. Look at them again.':
    'この設定は別のウィンドウで変更されました。もう一度確認してください。',
  'This has been decided already': 'すでに決定済みです',
  'This note no longer exists': 'このメモはもうありません',
  'This note was changed in another window. Look at it again.':
    'このメモは別のウィンドウで変更されました。もう一度確認してください。',
  'A note needs a text': 'メモを空にすることはできません',
  'This text is too long for a note': 'メモとしては長すぎます',
  'This memory is full. Archive notes that are no longer needed.':
    'メモリがいっぱいです。不要になったメモをアーカイブしてください。',
  'The Agent Plugin is no longer there': 'Agent Plugin が元の場所にありません',
  'For the MCP server {name}': 'MCP サーバー {name} で使用',
  'It is switched off.': 'オフになっています。',
  'It names neither a command nor an address.': 'コマンドもアドレスも指定されていません。',
  "It runs files of the plugin, which a profile can't carry.":
    'プロファイルに含められないプラグインのファイルを実行します。',
  'It needs a secret in its command line or address.':
    'コマンドラインまたはアドレスにシークレットが必要です。',
  'Not every computer allows this name for a file: {path}':
    'このファイル名を使えないコンピューターがあります：{path}',
  "This is another plugin. It isn't imported with this one.":
    'これは別のプラグインです。一緒にはインポートされません。',
  'This file is no JSON object.': 'このファイルは JSON オブジェクトではありません。',
  'There is no plugin.json.': 'plugin.json がありません。',
  "This is left out. A Space's profile has no place for it.":
    'スペースのプロファイルには入れられないため、これは取り込まれません。',
  'It has neither skills nor MCP servers that a Space could use.':
    'スペースで使えるスキルも MCP サーバーもありません。',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'MCP サーバー {name} は、使用する人のコンピューターでコマンドを実行します。',
  'It has no name or no description.': '名前または説明がありません。',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    '確認した後に Agent Plugin が変更されました。もう一度選択してください。',
  "This Agent Plugin can't be converted": 'この Agent Plugin は変換できません',
  "The cloud service can't be reached": 'クラウドサービスに接続できません',
  'The cloud answered with HTTP {status}': 'クラウドから HTTP {status} が返されました',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'このバンドルのプロファイルは転送中に変更されていました。何もインストールしていません。',
  '{path} was changed on its way. Nothing was installed.':
    '{path} は転送中に変更されていました。何もインストールしていません。',
  'This bundle is too large': 'このバンドルは大きすぎます',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} はこのコンピューターで変更されています。バンドルをインストールし直してください。',
  "{name} can't be started, so it can't be approved": '{name} は起動できないため、承認できません',
  'This value was changed meanwhile. Look at it again.':
    'この値はその間に変更されました。もう一度確認してください。',
  "The value can't be found in this computer's secret store":
    'このコンピューターのシークレットストアに値が見つかりません',
  'Still required: {list}': 'まだ必要なもの：{list}',
  "The MCP server {name} of this Space can't be started.":
    'このスペースの MCP サーバー {name} を起動できません。',
  'The MCP server {name} of this Space was changed since you approved it.':
    'このスペースの MCP サーバー {name} は、承認後に変更されました。',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'このスペースの MCP サーバー {name} は、必要なシークレットがないため使用されません。',
  'This installation is not known on this computer':
    'このコンピューターには、このインストールの記録がありません',
  'This installation was changed meanwhile. Look at it again.':
    'このインストールはその間に変更されました。もう一度確認してください。',
  'Value of {name}': '{name} の値',
  'Secret {name} for {server}': '{server} のシークレット {name}',
  'Folder {name}': 'フォルダー {name}',
  'Connection to {name}': '{name} との接続',
  'Approval of {name}': '{name} の承認',
  'The Space profile was changed after this review. Review it again.':
    'この確認の後にスペースプロファイルが変更されました。もう一度確認してください。',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} の {places} にシークレットが含まれているようです。「env」または「headers」で使える {placeholder} に置き換えて、もう一度ファイルを選択してください。',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    '次のファイルは、隠しファイルであるか鍵を含むため、このコンピューターに残ります: {list}',
  'This file is too large for a bundle': 'このファイルはバンドルに入れるには大きすぎます',
  '{path} was changed after this review. Review it again.':
    'この確認の後に {path} が変更されました。もう一度確認してください。',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'MCP サーバー {name} は、ほかの人の環境では別のものを実行する可能性があるため、起動できません。バンドル内のファイル、または「npx tool@1.2.3」のようにバージョンを固定した 1 つのパッケージを実行し、PATH や NODE_OPTIONS などの変数は使わないでください。',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} は名前だけの参照です。これを提供するレジストリは接続されていません。',
  'This task was interrupted. Resume it to go on.':
    'このタスクは中断されています。続けるには再開してください。',
  'This session has no open task': 'このセッションに進行中のタスクはありません',
  'This question was answered elsewhere.': 'この質問には別の場所で回答済みです。',
  'The task no longer waits for this answer.': 'タスクはもうこの回答を待っていません。',
  'This task was not interrupted': 'このタスクは中断されていません',
  'Another task is at work in this session': 'このセッションでは別のタスクが実行中です',
  'The task no longer waits for this decision.': 'タスクはもうこの決定を待っていません。',
  'The Space profile was changed meanwhile. Look at it again.':
    'スペースプロファイルはその間に変更されました。もう一度確認してください。',
  'That folder is already used by another Space.':
    'このフォルダーは、すでに別のスペースで使われています。',
  'The permissions were changed meanwhile. Look at them again.':
    '権限はその間に変更されました。もう一度確認してください。',
  'This folder cannot be reached.': 'このフォルダーにアクセスできません。',
  'This file is too large to be shown': 'このファイルは大きすぎて表示できません',
  'This Git command is not allowed here': 'この Git コマンドはここでは使えません',
  'This Git command was not confirmed. Preview it first.':
    'この Git コマンドは確認されていません。先にプレビューしてください。',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'このフォルダーの Git 設定「{setting}」により、コマンドが別の動作をするおそれがあります',
  'Git ended without a reason': 'Git は理由を示さずに終了しました',
  'The folder of this Space cannot be reached.': 'このスペースのフォルダーにアクセスできません。',
  'The Git repository of this folder belongs to another user.':
    'このフォルダーの Git リポジトリは別のユーザーのものです。',
  "Git can't read this folder: {reason}": 'Git がこのフォルダーを読み取れません：{reason}',
  'This folder is the inside of a Git repository.': 'このフォルダーは Git リポジトリの内部です。',
  'A merge or another Git operation is not finished here.':
    'マージなどの Git 操作が完了していません。',
  'No branch is checked out in this folder.':
    'このフォルダーではブランチがチェックアウトされていません。',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'このフォルダーの Git 設定「{setting}」のため、Quelix はファイルを保存できません。',
  'Git is too old. Install a newer version.':
    'Git のバージョンが古すぎます。新しいバージョンをインストールしてください。',
  'Git is not installed.': 'Git がインストールされていません。',
  'No versions were kept of this task': 'このタスクのバージョンは保存されていません',
  'The files changed since this list of changes was made':
    'この変更リストの作成後にファイルが変更されました',
  'The versions of this folder are gone': 'このフォルダーのバージョンはもうありません',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'バージョン履歴には、このフォルダーの Git リポジトリが必要です。先に同意してください。',
  'No files have changed': '変更されたファイルはありません',
  'Version history is off for this Space.': 'このスペースのバージョン履歴はオフです。',
  'This Space has no folder.': 'このスペースにはフォルダーがありません。',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'このスペースのファイルまたはバージョンがその間に変更されました。もう一度確認してください。',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'モデルは使われていません。メッセージに文字どおり書かれたことだけを実行しました。それ以外のことには、「設定」>「モデル」でモデルを選択してください。',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'ここにはページを開けるブラウザがありません。デスクトップアプリには、エージェント用のブラウザが付属しています。',
  'The model': 'モデル',
  '{model} has no room left for its answer.': '{model} には回答を書く余地が残っていません。',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} が一度に覚えておけるのは数ページ分（{count} トークン）だけなので、長いタスクは失敗することがあります。',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Ollama の設定で「Context length」を {count} 以上にするか、OLLAMA_CONTEXT_LENGTH={size} を指定して起動してください。',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'LM Studio で「Context Length」を {count} 以上にして読み込んでください。',
  'Start its server with a context of {count} tokens or more.':
    'コンテキストを {count} トークン以上にしてサーバーを起動してください。',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'コネクタ {name} のツールはモデルに収まりきりません。エージェントが使えるのは {count} 個です。省かれたもの: {names}',
  '(The model had no room to finish this answer.)':
    '（モデルの上限に達したため、この回答は途中で終わっています。）',
  '(The tool call in this answer was not carried out.)':
    '（この回答に含まれるツール呼び出しは実行されていません。）',
  '(The last change to {file} failed.)': '（{file} の最後の変更に失敗しました。）',
  '(The last change to a file failed.)': '（ファイルの最後の変更に失敗しました。）',
  '(The service withheld the rest of this answer because of its content rules.)':
    '（サービスのコンテンツ規則により、この回答の続きは表示されません。）',
  'The address of {model} is that of a web page, not of a service for programs.':
    '{model} のアドレスはウェブページのもので、プログラム向けのサービスではありません。',
  'Complete it in Settings > Models.': '「設定」>「モデル」で補ってください。',
  '{model} broke off its answer.': '{model} の回答が途切れました。',
  '{model} broke off its answer: {reason}': '{model} の回答が途切れました：{reason}',
  "{model} can't be reached at {host}.": '{host} の {model} に接続できません。',
  "{model} can't be reached at {host} ({reason}).":
    '{host} の {model} に接続できません（{reason}）。',
  'Is it running? Its address is in Settings > Models.':
    '起動していますか？アドレスは「設定」>「モデル」にあります。',
  'The service of {model} refused the key ({reason}).':
    '{model} のサービスがキーを拒否しました（{reason}）。',
  'Check it in Settings > Models.': '「設定」>「モデル」で確認してください。',
  "The service doesn't know {model} ({reason}).":
    'サービスに {model} というモデルはありません（{reason}）。',
  'Check its name and address in Settings > Models.':
    '「設定」>「モデル」で名前とアドレスを確認してください。',
  'The service of {model} takes no more requests now ({reason}).':
    '{model} のサービスは現在これ以上のリクエストを受け付けていません（{reason}）。',
  '{model} failed: {reason}': '{model} でエラーが発生しました：{reason}',
  'You are not signed in with your subscription any more.':
    'サブスクリプションのサインインが切れています。',
  'Sign in again in Settings > Models.': '「設定」>「モデル」でもう一度サインインしてください。',
  '"{address}" is not the address of a service.':
    '「{address}」はサービスのアドレスではありません。',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} は応答しますが、ツールを呼び出しません。エージェントの作業にはツールが必要です。別のモデルを選択してください。',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} から {count} 秒以内に応答がありませんでした。お使いのコンピューターで動いている場合は、まだ読み込み中かもしれません。しばらくしてからもう一度お試しください。',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} から {count} 分以内に応答がありませんでした。動かしているコンピューターには大きすぎるモデルなのかもしれません。',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'ここではエージェントがサブスクリプションを使えません。「設定」>「モデル」で別のモデルを選択してください。',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'これにはモデルが必要ですが、接続されていません。「設定」>「モデル」でモデルを選択し、メッセージをもう一度送信してください。モデルがない場合、Quelix は「Run `ls`」や「Open https://example.com」のように英語で文字どおり書かれたことだけを実行します。',
  'The remote agent was not done within {count} seconds.':
    'リモートエージェントは {count} 秒以内に完了しませんでした。',
  'The remote agent failed: {reason}': 'リモートエージェントでエラーが発生しました：{reason}',
  '{host} does not answer.': '{host} が応答しません。',
  '{host} is no service of remote agents.':
    '{host} はリモートエージェントのサービスではありません。',
  "{host} can't be reached.": '{host} に接続できません。',
  '{host} refused the request: {reason}': '{host} がリクエストを拒否しました：{reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '{host} の代わりに「{page}」が応答しました。アドレスが間違っているか、プロキシにブロックされている可能性があります。',
  "{host} can't be reached ({reason}).": '{host} に接続できません（{reason}）。',
  'the proxy refuses the user name or password':
    'プロキシがユーザー名またはパスワードを受け付けません',
  'Check the key in Settings > Connectors.': '「設定」>「コネクタ」でキーを確認してください。',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'キーがない場合、Querit で検索できるのは 1 日に数十回までです。キーは「設定」>「コネクタ」で入力できます。',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Google の検索は新規の利用者を受け付けておらず、2027 年 1 月 1 日からは誰も利用できません。「設定」>「コネクタ」で別のサービスを選択してください。',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    '「設定」>「コネクタ」でアプリを確認してください。{address} で作成したアプリの場合は、QUELIX_LARK_URL={address} を設定して Quelix を起動してください。',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} にはサインインが必要です。代わりに、次のコマンドでローカルコネクタを追加してください：{command}',
  'Start an MCP server': 'MCP サーバーの起動',
  'Start {name} of this Space?': 'このスペースの {name} を起動しますか？',
  'Run a command': 'コマンドの実行',
  'Run this command?': 'このコマンドを実行しますか？',
  "The connector {name} doesn't work: {reason}": 'コネクタ {name} が動作しません：{reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    '起動中のコネクタ：{names}。準備ができ次第、エージェントがツールを使えるようになります。',
  'Waiting for connectors that are still starting.': '起動中のコネクタを待っています。',
  'The connector {name} has not started yet.': 'コネクタ {name} はまだ起動していません。',
  'There is no value for {names}.': '{names} の値がありません。',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} がキーを拒否しました。{names} の値を変更し、Quelix を再起動してください。',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} がキーを拒否しました。コネクタを削除し、新しいキーで追加し直してください。',
  'Its file with variables cannot be read: {path}': '変数のファイルを読み込めません：{path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'メモは「設定」>「メモリ」で書き込めます。そこで「自動メモリ」をオンにすることもできます。',
  "{name} isn't installed.": '{name} がインストールされていません。',
  '{name} ended before it was ready.': '{name} は準備ができる前に終了しました。',
  'Use {name}': '{name} の使用',
  'Use {name}: {action}?': '{name} の「{action}」を使いますか？',
  'Read outside the folder': 'フォルダー外の読み取り',
  'Read {path}?': '{path} を読み取りますか？',
  'Line {number}:': '{number} 行目：',
  'Create a file': 'ファイルの作成',
  'Change a file': 'ファイルの変更',
  'Create {path}?': '{path} を作成しますか？',
  'Change {path}?': '{path} を変更しますか？',
  '… and {count} more lines': '… ほか {count} 行',
  'Send a Lark message': 'Lark メッセージの送信',
  'Send this to the Lark chat {name}?': 'これを Lark チャット {name} に送信しますか？',
  'Keep this note for all your future tasks?':
    '今後のすべてのタスクのためにこのメモを保存しますか？',
  'Keep this note for future tasks in this Space?':
    'このスペースの今後のタスクのためにこのメモを保存しますか？',
  'Keep this note for this session?': 'このセッションのためにこのメモを保存しますか？',
  'It may run what agents have written: {files}':
    'エージェントが作成したファイルを実行する可能性があります：{files}',
  'It may run what agents have written: {files} and {count} more':
    'エージェントが作成したファイルを実行する可能性があります：{files}、ほか {count} 件',
  'The model thinks: "{reason}"': 'モデルの見解：「{reason}」',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} は手順を正確に判断できないため、Quelix が確認を求めます。',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} は手順の判断に時間がかかりすぎるため、Quelix が確認を求めます。',
  'A yes for the task covers only this command.':
    'この実行での許可は、このコマンドだけが対象です。',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '「この実行で許可」を選ぶと、この実行が終わるまで、まったく同じコマンドが許可されます。コマンドが使うファイルが変わっても同じです。',
  'A yes for the task covers only this file.': 'この実行での許可は、このファイルだけが対象です。',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'ほかのプログラムが、このファイルを自動的に実行したり、その内容に従ったりすることがあります。この実行での許可は、このファイルだけが対象です。',
  'Let the page on {place} load something from {sites}?':
    '{place} のページが {sites} から読み込むことを許可しますか？',
  'A yes for the task covers the whole program of the connector {name}.':
    'この実行での許可は、コネクタ {name} のプログラム全体が対象です。',
  'A yes for the task covers all files that it creates.':
    'この実行での許可は、作成されるすべてのファイルが対象です。',
  'A yes for the task covers everything in this folder.':
    'この実行での許可は、このフォルダー内のすべてが対象です。',
  'A yes for the task covers every call of this tool.':
    'この実行での許可は、このツールのすべての呼び出しが対象です。',
  'A yes for the task covers all tools of this connector that only read.':
    'この実行での許可は、このコネクタの読み取り専用ツールすべてが対象です。',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'この実行での許可は、{place} の「{around}」にあるすべての入力欄が対象です。',
  'A yes for the task covers whatever is entered there.':
    'この実行での許可は、そこに入力されるすべての内容が対象です。',
  'A yes for the task covers every "{name}" on {place}.':
    'この実行での許可は、{place} にあるすべての「{name}」が対象です。',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'この実行での許可は、{place} での選択、並べ替え、検索が対象です。',
  'A yes for the task covers every message to this chat.':
    'この実行での許可は、このチャットへのすべてのメッセージが対象です。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '「常に許可」は、別の承認モードを選ぶまで、このスペースの今後のタスクにも適用されます。',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '「常に許可」は、別の承認モードを選ぶか、コマンド内のファイルや package.json などが変わるまで、このスペースの今後のタスクにも適用されます。ほかのファイルの変更は影響しません。',
  'Use a web page': 'ウェブページの操作',
  'Click "{name}" on {place}?': '{place} で「{name}」をクリックしますか？',
  'Click "{name}" at "{around}" on {place}?':
    '{place} で「{around}」の「{name}」をクリックしますか？',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    '{place} で「{around}」のボタン {number}/{count}{icon} をクリックしますか？',
  'Choose "{choice}" at "{name}" on {place}?': '{place} の「{name}」で「{choice}」を選びますか？',
  'Open an address on {place} that may change something there?':
    '{place} で何かを変更する可能性のあるアドレスを開きますか？',
  'Fill in "{name}" on {place}?': '{place} で「{name}」に入力しますか？',
  'Fill in and send "{name}" on {place}?': '{place} で「{name}」に入力して送信しますか？',
  'Type what you said for {site} into "{name}" on {place}?':
    '{site} 用として伝えられた内容を、{place} の「{name}」に入力しますか？',
  'Open an address on {place} that contains what you said for {site}?':
    '{site} 用として伝えられた内容を含む {place} のアドレスを開きますか？',
  'Pass what you said for {site} on to {name}?':
    '{site} 用として伝えられた内容を {name} に渡しますか？',
  'Open {place}?': '{place} を開きますか？',
  'Open pages on {place} and fill in fields there?':
    '{place} のページを開き、入力欄に記入しますか？',
  'Answer this question of {place} with OK?': '{place} からの次の質問に「OK」と答えますか？',
  'Ask the remote agent': 'リモートエージェントへの依頼',
  'Send this task to {name}?': 'このタスクを {name} に送信しますか？',
  '{model} gives no answer.': '{model} から回答がありません。',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'より大きなモデルや、ツールの利用に対応したモデルならうまくいくかもしれません。「設定」>「モデル」で選択してください。',
  'Ask for less at once, or try another model.':
    '一度に頼む内容を減らすか、別のモデルをお試しください。',
  'Long task': '長いタスク',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'エージェントは {count} ステップを実行しましたが、まだ完了していません。続行しますか？',
  "{model} calls its tools in a way that can't be read.":
    '{model} によるツールの呼び出しを読み取れません。',
  'The service of {model} withholds the answer because of its content rules.':
    '{model} のサービスがコンテンツ規則により回答を差し止めています。',
  '{model} uses its tools wrongly ({reason}).':
    '{model} はツールを正しく使えていません（{reason}）。',
  '{model} repeats the same steps without getting any further.':
    '{model} は同じ手順を繰り返していて、先に進みません。',
  '{reason} Trying again.': '{reason} もう一度試しています。',
  '{reason} The agents go on without the tool {name}.':
    '{reason} エージェントはツール {name} を使わずに続けます。',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} はほかの回答を作成中です。エージェントは順番を待っています。',
  'All browsers are in use. The agent waits until another task ends.':
    'すべてのブラウザが使用中です。エージェントはほかのタスクが終わるのを待っています。',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} エージェントは待機し、その後自動的に再開します。',
  'The e-mail address is not valid': 'メールアドレスが正しくありません',
  'Password must be at least 8 characters': 'パスワードは8文字以上で入力してください',
  'The invitation code is invalid': '招待コードが正しくありません',
  'An account with this e-mail address already exists':
    'このメールアドレスのアカウントはすでにあります',
  'The e-mail address or the password is wrong': 'メールアドレスまたはパスワードが違います',
  'Mentions of the app': 'アプリへのメンション',
  Messages: 'メッセージ',
  Reactions: 'リアクション',
  Files: 'ファイル',
  'This time has passed. Choose a later one.':
    'この日時は過ぎています。現在より後の日時を選択してください。',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'このクラウドサービスはお使いのコンピューターだけで動作し、Slack には接続していません。',
  'The schedule is not valid: {reason}': 'スケジュールが正しくありません：{reason}',
  'The header pattern is not valid: {pattern}': 'ヘッダーのパターンが正しくありません：{pattern}',
  'There is no bundle of this name': 'この名前のバンドルはありません',
  '"{name}" can\'t be the name of a bundle': '「{name}」はバンドルの名前に使えません',
  'Another Space has published a bundle of this name':
    'この名前のバンドルは、別のスペースがすでに公開しています',
  'There is no such bundle': 'このバンドルはありません',
  'There is no such version': 'このバージョンはありません',
  'This profile belongs to another bundle': 'このプロファイルは別のバンドルのものです',
  'A published version never changes': '公開済みのバージョンは変更できません',
  "The profile doesn't name {path}": 'プロファイルに {path} の記載がありません',
  '{path} was changed meanwhile. Publish again.':
    '{path} はその間に変更されました。もう一度公開してください。',
  'The bundle has become too large': 'バンドルが大きくなりすぎました',
  'This is not what was reviewed. Review the bundle again.':
    '確認した内容と異なります。バンドルをもう一度確認してください。',
  'The file {path} is missing': 'ファイル {path} がありません',
  'There is no published version with this handle, or it is private':
    'このハンドルの公開バージョンがないか、非公開です',
  'This bundle was changed meanwhile. Review it again.':
    'このバンドルはその間に変更されました。もう一度確認してください。',
  'The profile was changed meanwhile. Review it again.':
    'プロファイルはその間に変更されました。もう一度確認してください。',
  'This request has expired': 'このリクエストは期限切れです',
  'Start again in Quelix.': 'Quelix でもう一度始めてください。',
  'May Quelix use your {name}?': 'Quelix に「{name}」の使用を許可しますか？',
  'Your agents could then use it for {user}: {rights}.':
    '許可すると、エージェントが {user} として使用できます：{rights}。',
  Allow: '許可',
  Refuse: '拒否',
  Connected: '接続しました',
  'You can close this page and go back to Quelix.': 'このページを閉じて Quelix に戻ってください。',
  'Not connected': '接続していません',
  'Quelix may not use it. You can close this page.':
    'Quelix は使用できません。このページは閉じてかまいません。',
  "{name} can't be connected in this way": '{name} はこの方法では接続できません',
  'This service has no sign-in': 'このサービスにはサインインがありません',
  Connectors: 'コネクタ',
  Notebook: 'メモ帳',
  'Notes that your agents keep for you from one task to the next.':
    'エージェントがタスクをまたいで残しておくメモです。',
  'Add a note': 'メモを追加',
  'Read the notes': 'メモを読む',
  'Remove a note': 'メモを削除',
  'Notice board': '掲示板',
  'Notices for everybody on this computer who knows the key of the board.':
    'このコンピューターで掲示板のキーを知っている人への掲示です。',
  'Key of the board': '掲示板のキー',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    '{count} 文字以上で決めるか、教えてもらったキーを入力してください。',
  'The key needs at least {count} characters': 'キーは {count} 文字以上にしてください',
  'Post a notice': '掲示する',
  'Read the notices': '掲示を読む',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'ホームオートメーションなど、自分のアドレスにメッセージを送ります。',
  Address: 'アドレス',
  'Gets {"text": "…"} by POST.': 'POST で {"text": "…"} を受け取ります。',
  Token: 'トークン',
  'Sent as a bearer token.': 'Bearer トークンとして送信されます。',
  'The address must begin with http:// or https://':
    'アドレスは http:// または https:// で始めてください',
  'Send a message': 'メッセージを送信',
  'World clock': '世界時計',
  'Tells the date and the time anywhere in the world.': '世界各地の日付と時刻を伝えます。',
  'Tell the time': '時刻を調べる',
  'Task not found': 'タスクが見つかりません',
  'This link is invalid': 'このリンクは無効です',
  'The steps of this task are not on this service':
    'このタスクのステップはこのサービスにありません',
  'Space not found': 'スペースが見つかりません',
  'Project not found': 'セッションが見つかりません',
  'This session was deleted': 'このセッションは削除されました',
  'The changes are already in the Space': '変更はすでにスペースに反映されています',
  'The desktop is not connected': 'デスクトップが接続されていません',
  'This link leads to another session': 'このリンクは別のセッションのものです',
  'Nothing has begun yet': 'まだ何も始まっていません',
  'This link was revoked or has expired': 'このリンクは取り消されたか、期限が切れています',
  'Sign in first': '先にサインインしてください',
  'Standalone (no model)': 'ローカル（モデルなし）',
  'This cloud service has no sign-in for {name}':
    'このクラウドサービスは {name} へのサインインに対応していません',
  'The service failed to handle this request': 'サービスでこのリクエストを処理できませんでした',
  'No Chromium browser was found on this computer':
    'このコンピューターに Chromium 系のブラウザが見つかりませんでした',
  'The browser did not answer on port {port}': 'ブラウザがポート {port} で応答しませんでした',
  'A browser needs a display, and there is none here':
    'ブラウザにはグラフィカル環境が必要ですが、ここにはありません',
  'The browser ended at once': 'ブラウザがすぐに終了しました',
  '(no output)': '（出力なし）',
  'Exit code: {code}': '終了コード：{code}',
  'none, it was ended by a signal': 'なし（シグナルにより終了）',
  'Ended after {count} seconds.': '{count} 秒後に終了しました。',
  'All of the output is in {path}': '出力の全文は {path} にあります',
  '… The rest of the output is not shown.': '… 以降の出力は表示されません。',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git が中断されました。後でロックについて報告された場合は、{path} を削除してください',
  'It needs task {id}, which failed.': 'このタスクに必要なタスク {id} が失敗しました。',
  'This name is too long for this computer: {name}':
    'この名前は長すぎて、このコンピューターでは使えません：{name}',
  'The disk is full. Free some space and try again.':
    'ディスクの空き容量がありません。空き容量を増やしてから、もう一度お試しください。',
  'The disk has too little free space for these changes. Free some and try again.':
    'これらの変更を保存するには、ディスクの空き容量が足りません。空き容量を増やしてから、もう一度お試しください。',
  'The disk is read-only. Allow writing to it, and try again.':
    'ディスクは読み取り専用です。書き込みを許可してから、もう一度お試しください。',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix には {name} へのアクセス権がありません。アクセス権を確認してから、もう一度お試しください。',
  '{name} is open in another program. Close it there, and try again.':
    '{name} は別のプログラムで開かれています。そちらで閉じてから、もう一度お試しください。',
  'Not found': '見つかりません',
  '{name} already exists': '{name} はすでに存在します',
  "This can't be done while the installation is {state}":
    'インストールの現在の状態（{state}）では実行できません',
};

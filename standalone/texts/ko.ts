/*
 * Supplies the Korean wording for messages, questions and labels, as one constant object that maps
 * an English text to its translation. The English sentence itself is the key, so a lookup needs
 * the exact text, down to punctuation and the names in braces. Nothing is computed here: the
 * braces are plain characters in ordinary strings, and values have to be put in by whoever uses
 * the texts. The import is for types only and leaves nothing behind at run time, while the
 * annotation lets the compiler check the object against Translation.
 */
import type { Translation } from './translation.ts';

/**
 * Names in braces stay untranslated, but may change places to suit Korean word order: 'Secret
 * {name} for {server}' puts {server} first. Korean particles depend on whether the preceding word
 * ends in a consonant, which is unknown until a value is filled in, so both forms are written, as
 * in {name}을(를), {name}이(가) or {status}(으)로. Some entries avoid this by putting the value after a
 * colon, as with {path}. Literal input such as Run `ls`, "env" or OLLAMA_CONTEXT_LENGTH stays as
 * it is, since a translated form would not work. Rewording a key makes it a different property, so
 * lookups with the old text no longer find it.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'ZIP 압축 파일이 아니거나 일부가 없습니다',
  'A skill contains a symbolic link: {path}': '스킬에 심볼릭 링크가 들어 있습니다: {path}',
  'The archive is protected with a password': '압축 파일이 비밀번호로 보호되어 있습니다',
  'The files take more than {size} MB when unpacked': '압축을 풀면 파일이 {size}MB를 넘습니다',
  'Not every computer can tell these two names apart: {other} and {name}':
    '다음 두 이름을 구분하지 못하는 컴퓨터가 있습니다: {other}, {name}',
  'There are more than {count} files in it': '파일이 {count}개를 넘습니다',
  'There is no such connector': '이 커넥터가 없습니다',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} 파일이 손상되었거나 잘못된 내용이 있습니다. 수정하거나 삭제하세요.',
  'The agent backend that comes with Quelix has no such integration.':
    'Quelix에 포함된 에이전트 백엔드는 이 통합을 지원하지 않습니다.',
  'A skill that comes with Quelix stays': 'Quelix에 포함된 스킬은 삭제할 수 없습니다',
  'Skill not found': '스킬을 찾을 수 없습니다',
  'File not found': '파일을 찾을 수 없습니다',
  'The archive holds no SKILL.md with a name and a description':
    '압축 파일에 이름과 설명이 있는 SKILL.md가 없습니다',
  'This is no name of a skill': '스킬 이름으로 사용할 수 없습니다',
  'These settings were changed in another window. Look at them again.':
    '다른 창에서 이 설정을 변경했습니다. 다시 확인하세요.',
  'This has been decided already': '이미 결정되었습니다',
  'This note no longer exists': '이 메모가 더 이상 없습니다',
  'This note was changed in another window. Look at it again.':
    '다른 창에서 이 메모를 변경했습니다. 다시 확인하세요.',
  'A note needs a text': '메모 내용을 입력하세요',
  'This text is too long for a note': '메모로 저장하기에는 너무 깁니다',
  'This memory is full. Archive notes that are no longer needed.':
    '메모리가 가득 찼습니다. 필요 없는 메모를 보관하세요.',
  'The Agent Plugin is no longer there': '에이전트 플러그인이 더 이상 그 위치에 없습니다',
  'For the MCP server {name}': 'MCP 서버 {name}에 필요',
  'It is switched off.': '꺼져 있습니다.',
  'It names neither a command nor an address.': '명령도 주소도 지정되어 있지 않습니다.',
  "It runs files of the plugin, which a profile can't carry.":
    '프로필에 담을 수 없는 플러그인 파일을 실행합니다.',
  'It needs a secret in its command line or address.': '명령줄이나 주소에 비밀 값이 필요합니다.',
  'Not every computer allows this name for a file: {path}':
    '일부 컴퓨터에서는 이 파일 이름을 사용할 수 없습니다: {path}',
  "This is another plugin. It isn't imported with this one.":
    '다른 플러그인입니다. 함께 가져오지 않습니다.',
  'This file is no JSON object.': '이 파일은 JSON 객체가 아닙니다.',
  'There is no plugin.json.': 'plugin.json이 없습니다.',
  "This is left out. A Space's profile has no place for it.":
    '스페이스 프로필에 넣을 수 없어 제외됩니다.',
  'It has neither skills nor MCP servers that a Space could use.':
    '스페이스에서 사용할 수 있는 스킬이나 MCP 서버가 없습니다.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'MCP 서버 {name}: 사용하는 사람의 컴퓨터에서 명령을 실행합니다.',
  'It has no name or no description.': '이름이나 설명이 없습니다.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    '검토한 후 에이전트 플러그인이 변경되었습니다. 다시 선택하세요.',
  "This Agent Plugin can't be converted": '이 에이전트 플러그인은 변환할 수 없습니다',
  "The cloud service can't be reached": '클라우드 서비스에 연결할 수 없습니다',
  'The cloud answered with HTTP {status}': '클라우드가 HTTP {status}(으)로 응답했습니다',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    '이 번들의 프로필이 전송 중에 변경되었습니다. 아무것도 설치하지 않았습니다.',
  '{path} was changed on its way. Nothing was installed.':
    '전송 중에 변경된 파일이 있습니다: {path}. 아무것도 설치하지 않았습니다.',
  'This bundle is too large': '이 번들은 너무 큽니다',
  '{path} was changed on this computer. Install the bundle anew.':
    '이 컴퓨터에서 변경된 파일이 있습니다: {path}. 번들을 다시 설치하세요.',
  "{name} can't be started, so it can't be approved": '{name}: 시작할 수 없어 승인할 수 없습니다',
  'This value was changed meanwhile. Look at it again.':
    '그사이 이 값이 변경되었습니다. 다시 확인하세요.',
  "The value can't be found in this computer's secret store":
    '이 컴퓨터의 비밀 값 보관소에서 값을 찾을 수 없습니다',
  'Still required: {list}': '아직 필요한 항목: {list}',
  "The MCP server {name} of this Space can't be started.":
    '이 스페이스의 MCP 서버 {name}을(를) 시작할 수 없습니다.',
  'The MCP server {name} of this Space was changed since you approved it.':
    '이 스페이스의 MCP 서버 {name}이(가) 승인 후에 변경되었습니다.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    '필요한 비밀 값이 없어 이 스페이스의 MCP 서버 {name}을(를) 사용하지 않습니다.',
  'This installation is not known on this computer': '이 컴퓨터에 이 설치에 대한 정보가 없습니다',
  'This installation was changed meanwhile. Look at it again.':
    '그사이 이 설치가 변경되었습니다. 다시 확인하세요.',
  'Value of {name}': '{name} 값',
  'Secret {name} for {server}': '{server}의 비밀 값 {name}',
  'Folder {name}': '폴더 {name}',
  'Connection to {name}': '{name} 연결',
  'Approval of {name}': '{name} 승인',
  'The Space profile was changed after this review. Review it again.':
    '검토한 후 스페이스 프로필이 변경되었습니다. 다시 검토하세요.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path}의 {places}에 비밀 값이 들어 있는 것 같습니다. "env"와 "headers"에 쓸 수 있는 {placeholder}(으)로 바꾼 다음 파일을 다시 선택하세요.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    '다음 파일은 숨겨져 있거나 키가 들어 있어 이 컴퓨터에 남습니다: {list}',
  'This file is too large for a bundle': '이 파일은 번들에 넣기에 너무 큽니다',
  '{path} was changed after this review. Review it again.':
    '검토한 후 변경된 파일이 있습니다: {path}. 다시 검토하세요.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'MCP 서버 {name}은(는) 다른 사람의 컴퓨터에서 다른 프로그램을 실행할 수 있어 시작할 수 없습니다. 번들의 파일이나 “npx tool@1.2.3”처럼 정확한 버전의 패키지 하나만 실행하게 하고, PATH나 NODE_OPTIONS 같은 변수는 빼세요.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name}은(는) 이름만 있습니다. 이를 제공할 레지스트리가 연결되어 있지 않습니다.',
  'This task was interrupted. Resume it to go on.':
    '이 작업은 중단되었습니다. 계속하려면 재개하세요.',
  'This session has no open task': '이 세션에 진행 중인 작업이 없습니다',
  'This question was answered elsewhere.': '이 질문은 다른 곳에서 이미 답변되었습니다.',
  'The task no longer waits for this answer.': '작업이 더 이상 이 답변을 기다리지 않습니다.',
  'This task was not interrupted': '이 작업은 중단되지 않았습니다',
  'Another task is at work in this session': '이 세션에서 다른 작업이 진행 중입니다',
  'The task no longer waits for this decision.': '작업이 더 이상 이 결정을 기다리지 않습니다.',
  'The Space profile was changed meanwhile. Look at it again.':
    '그사이 스페이스 프로필이 변경되었습니다. 다시 확인하세요.',
  'That folder is already used by another Space.': '다른 스페이스에서 이미 사용 중인 폴더입니다.',
  'The permissions were changed meanwhile. Look at them again.':
    '그사이 권한이 변경되었습니다. 다시 확인하세요.',
  'This folder cannot be reached.': '이 폴더에 접근할 수 없습니다.',
  'This file is too large to be shown': '이 파일은 너무 커서 표시할 수 없습니다',
  'This Git command is not allowed here': '이 Git 명령은 여기에서 사용할 수 없습니다',
  'This Git command was not confirmed. Preview it first.':
    '확인되지 않은 Git 명령입니다. 먼저 미리보기를 확인하세요.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    '이 폴더의 Git 설정 ‘{setting}’ 때문에 명령이 다르게 동작할 수 있습니다',
  'Git ended without a reason': 'Git이 이유를 알리지 않고 종료되었습니다',
  'The folder of this Space cannot be reached.': '이 스페이스의 폴더에 접근할 수 없습니다.',
  'The Git repository of this folder belongs to another user.':
    '이 폴더의 Git 저장소는 다른 사용자의 것입니다.',
  "Git can't read this folder: {reason}": 'Git이 이 폴더를 읽을 수 없습니다: {reason}',
  'This folder is the inside of a Git repository.': '이 폴더는 Git 저장소의 내부 폴더입니다.',
  'A merge or another Git operation is not finished here.':
    '병합 등 완료되지 않은 Git 작업이 있습니다.',
  'No branch is checked out in this folder.': '이 폴더에 체크아웃된 브랜치가 없습니다.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    '이 폴더의 Git 설정 ‘{setting}’ 때문에 Quelix가 파일을 저장할 수 없습니다.',
  'Git is too old. Install a newer version.':
    'Git 버전이 너무 오래되었습니다. 최신 버전을 설치하세요.',
  'Git is not installed.': 'Git이 설치되어 있지 않습니다.',
  'No versions were kept of this task': '이 작업의 버전이 저장되지 않았습니다',
  'The files changed since this list of changes was made':
    '이 변경 목록을 만든 후 파일이 변경되었습니다',
  'The versions of this folder are gone': '이 폴더의 버전이 더 이상 없습니다',
  'Version history needs a Git repository in this folder. Agree to it first.':
    '버전 기록에는 이 폴더의 Git 저장소가 필요합니다. 먼저 동의하세요.',
  'No files have changed': '변경된 파일이 없습니다',
  'Version history is off for this Space.': '이 스페이스의 버전 기록이 꺼져 있습니다.',
  'This Space has no folder.': '이 스페이스에는 폴더가 없습니다.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    '그사이 이 스페이스의 파일이나 버전이 변경되었습니다. 다시 확인하세요.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    '모델을 사용하지 않았습니다. 메시지에 글자 그대로 적힌 일만 했습니다. 다른 작업을 하려면 설정 > 모델에서 모델을 선택하세요.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    '여기에는 페이지를 열 수 있는 브라우저가 없습니다. 데스크톱 앱에는 에이전트용 브라우저가 있습니다.',
  'The model': '모델',
  '{model} has no room left for its answer.': '{model}에 답변을 쓸 공간이 남아 있지 않습니다.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model}은(는) 한 번에 몇 페이지({count} 토큰)만 기억할 수 있어 긴 작업은 실패할 수 있습니다.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Ollama 설정에서 ‘Context length’를 {count} 이상으로 설정하거나, OLLAMA_CONTEXT_LENGTH={size}(으)로 실행하세요.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'LM Studio에서 ‘Context Length’를 {count} 이상으로 설정해 불러오세요.',
  'Start its server with a context of {count} tokens or more.':
    '컨텍스트를 {count} 토큰 이상으로 설정해 서버를 시작하세요.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    '커넥터 {name}의 도구가 모델에 다 들어가지 않습니다. 에이전트는 그중 {count}개를 사용합니다. 제외됨: {names}',
  '(The model had no room to finish this answer.)':
    '(모델의 한도에 도달해 이 답변을 끝맺지 못했습니다.)',
  '(The tool call in this answer was not carried out.)':
    '(이 답변에 있는 도구 호출은 실행되지 않았습니다.)',
  '(The last change to {file} failed.)': '({file}의 마지막 변경에 실패했습니다.)',
  '(The last change to a file failed.)': '(파일의 마지막 변경에 실패했습니다.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(서비스의 콘텐츠 규칙 때문에 이 답변의 나머지가 제공되지 않았습니다.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    '{model}의 주소는 프로그램용 서비스가 아니라 웹페이지의 주소입니다.',
  'Complete it in Settings > Models.': '설정 > 모델에서 주소를 보완하세요.',
  '{model} broke off its answer.': '{model}의 답변이 끊겼습니다.',
  '{model} broke off its answer: {reason}': '{model}의 답변이 끊겼습니다: {reason}',
  "{model} can't be reached at {host}.": '{host}의 {model}에 연결할 수 없습니다.',
  "{model} can't be reached at {host} ({reason}).":
    '{host}의 {model}에 연결할 수 없습니다({reason}).',
  'Is it running? Its address is in Settings > Models.':
    '실행 중인가요? 주소는 설정 > 모델에 있습니다.',
  'The service of {model} refused the key ({reason}).':
    '{model} 서비스가 키를 거부했습니다({reason}).',
  'Check it in Settings > Models.': '설정 > 모델에서 확인하세요.',
  "The service doesn't know {model} ({reason}).": '서비스에 {model} 모델이 없습니다({reason}).',
  'Check its name and address in Settings > Models.': '설정 > 모델에서 이름과 주소를 확인하세요.',
  'The service of {model} takes no more requests now ({reason}).':
    '{model} 서비스가 지금은 요청을 더 받지 않습니다({reason}).',
  '{model} failed: {reason}': '{model} 오류: {reason}',
  'You are not signed in with your subscription any more.':
    '구독 로그인이 더 이상 유효하지 않습니다.',
  'Sign in again in Settings > Models.': '설정 > 모델에서 다시 로그인하세요.',
  '"{address}" is not the address of a service.': '‘{address}’은(는) 서비스 주소가 아닙니다.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model}이(가) 응답하지만 도구를 호출하지 않습니다. 도구가 없으면 에이전트가 작업할 수 없으니 다른 모델을 선택하세요.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model}이(가) {count}초 안에 응답하지 않았습니다. 이 컴퓨터에서 실행 중이라면 아직 불러오는 중일 수 있습니다. 잠시 후 다시 시도하세요.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model}이(가) {count}분 안에 응답하지 않았습니다. 모델을 실행하는 컴퓨터에 비해 너무 클 수 있습니다.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    '여기에서는 에이전트가 구독을 사용할 수 없습니다. 설정 > 모델에서 다른 모델을 선택하세요.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    '이 작업에는 모델이 필요하지만 연결된 모델이 없습니다. 설정 > 모델에서 모델을 선택한 후 메시지를 다시 보내세요. 모델이 없으면 Quelix는 ‘Run `ls`’나 ‘Open https://example.com’처럼 영어로 글자 그대로 적힌 일만 합니다.',
  'The remote agent was not done within {count} seconds.':
    '원격 에이전트가 {count}초 안에 끝내지 못했습니다.',
  'The remote agent failed: {reason}': '원격 에이전트 오류: {reason}',
  '{host} does not answer.': '{host}이(가) 응답하지 않습니다.',
  '{host} is no service of remote agents.': '{host}은(는) 원격 에이전트 서비스가 아닙니다.',
  "{host} can't be reached.": '{host}에 연결할 수 없습니다.',
  '{host} refused the request: {reason}': '{host}이(가) 요청을 거부했습니다: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '{host} 대신 ‘{page}’이(가) 응답했습니다. 주소가 잘못되었거나 프록시가 차단했을 수 있습니다.',
  "{host} can't be reached ({reason}).": '{host}에 연결할 수 없습니다({reason}).',
  'the proxy refuses the user name or password': '프록시가 사용자 이름 또는 비밀번호를 거부함',
  'Check the key in Settings > Connectors.': '설정 > 커넥터에서 키를 확인하세요.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    '키가 없으면 Querit에서는 하루에 몇십 번만 검색할 수 있습니다. 키는 설정 > 커넥터에서 입력할 수 있습니다.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Google 검색은 신규 고객을 받지 않으며, 2027년 1월 1일부터는 아무도 사용할 수 없습니다. 설정 > 커넥터에서 다른 서비스를 선택하세요.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    '설정 > 커넥터에서 앱을 확인하세요. {address}에서 만든 앱이라면 QUELIX_LARK_URL={address}(으)로 설정하고 Quelix를 시작하세요.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host}에 로그인해야 합니다. 대신 다음 명령으로 로컬 커넥터를 추가하세요: {command}',
  'Start an MCP server': 'MCP 서버 시작',
  'Start {name} of this Space?': '이 스페이스의 {name}을(를) 시작할까요?',
  'Run a command': '명령 실행',
  'Run this command?': '이 명령을 실행할까요?',
  "The connector {name} doesn't work: {reason}": '커넥터 {name}이(가) 작동하지 않습니다: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    '아직 시작하는 중인 커넥터: {names}. 준비되는 대로 에이전트가 도구를 사용할 수 있습니다.',
  'Waiting for connectors that are still starting.':
    '아직 시작하는 중인 커넥터를 기다리고 있습니다.',
  'The connector {name} has not started yet.': '커넥터 {name}이(가) 아직 시작되지 않았습니다.',
  'There is no value for {names}.': '{names}의 값이 없습니다.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host}에서 키를 거부했습니다. {names}의 값을 바꾼 다음 Quelix를 다시 시작하세요.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host}에서 키를 거부했습니다. 커넥터를 삭제한 다음 새 키로 다시 추가하세요.',
  'Its file with variables cannot be read: {path}': '변수 파일을 읽을 수 없습니다: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    '설정 > 메모리에서 메모를 직접 작성하거나 자동 메모리를 켤 수 있습니다.',
  "{name} isn't installed.": '{name}이(가) 설치되어 있지 않습니다.',
  '{name} ended before it was ready.': '{name}이(가) 준비되기 전에 종료되었습니다.',
  'Use {name}': '{name} 사용',
  'Use {name}: {action}?': '{name}의 ‘{action}’을(를) 사용할까요?',
  'Read outside the folder': '폴더 밖의 파일 읽기',
  'Read {path}?': '{path}을(를) 읽을까요?',
  'Line {number}:': '{number}행:',
  'Create a file': '파일 만들기',
  'Change a file': '파일 변경',
  'Create {path}?': '{path}을(를) 만들까요?',
  'Change {path}?': '{path}을(를) 변경할까요?',
  '… and {count} more lines': '… 외 {count}행',
  'Send a Lark message': 'Lark 메시지 보내기',
  'Send this to the Lark chat {name}?': '이 내용을 Lark 채팅 {name}에 보낼까요?',
  'Keep this note for all your future tasks?': '앞으로의 모든 작업을 위해 이 메모를 저장할까요?',
  'Keep this note for future tasks in this Space?':
    '이 스페이스의 앞으로의 작업을 위해 이 메모를 저장할까요?',
  'Keep this note for this session?': '이 세션을 위해 이 메모를 저장할까요?',
  'It may run what agents have written: {files}':
    '에이전트가 작성한 파일을 실행할 수 있습니다: {files}',
  'It may run what agents have written: {files} and {count} more':
    '에이전트가 작성한 파일을 실행할 수 있습니다: {files} 외 {count}개',
  'The model thinks: "{reason}"': '모델의 의견: "{reason}"',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model}은(는) 단계를 제대로 판단하지 못하므로 Quelix가 확인을 요청합니다.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model}은(는) 단계를 판단하는 속도가 너무 느려서 Quelix가 확인을 요청합니다.',
  'A yes for the task covers only this command.': '이번 실행 동안 허용하면 이 명령에만 적용됩니다.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '‘이번 실행 동안 허용’을 선택하면 이번 실행에서 똑같은 명령이 다시 허용되며, 명령이 사용하는 파일이 바뀌어도 마찬가지입니다.',
  'A yes for the task covers only this file.': '이번 실행 동안 허용하면 이 파일에만 적용됩니다.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    '다른 프로그램이 이 파일을 자동으로 실행하거나 그 내용을 따를 수 있습니다. 이번 실행 동안 허용하면 이 파일에만 적용됩니다.',
  'Let the page on {place} load something from {sites}?':
    '{place}의 페이지가 {sites}에서 콘텐츠를 불러오도록 허용할까요?',
  'A yes for the task covers the whole program of the connector {name}.':
    '이번 실행 동안 허용하면 {name} 커넥터의 프로그램 전체에 적용됩니다.',
  'A yes for the task covers all files that it creates.':
    '이번 실행 동안 허용하면 새로 만드는 모든 파일에 적용됩니다.',
  'A yes for the task covers everything in this folder.':
    '이번 실행 동안 허용하면 이 폴더의 모든 항목에 적용됩니다.',
  'A yes for the task covers every call of this tool.':
    '이번 실행 동안 허용하면 이 도구의 모든 호출에 적용됩니다.',
  'A yes for the task covers all tools of this connector that only read.':
    '이번 실행 동안 허용하면 이 커넥터의 읽기 전용 도구 모두에 적용됩니다.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    '이번 실행 동안 허용하면 {place}의 ‘{around}’에 있는 모든 입력란에 적용됩니다.',
  'A yes for the task covers whatever is entered there.':
    '이번 실행 동안 허용하면 그곳에 입력하는 모든 내용에 적용됩니다.',
  'A yes for the task covers every "{name}" on {place}.':
    '이번 실행 동안 허용하면 {place}에 있는 모든 ‘{name}’에 적용됩니다.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    '이번 실행 동안 허용하면 {place}에서 선택하고 정렬하고 검색하는 데 적용됩니다.',
  'A yes for the task covers every message to this chat.':
    '이번 실행 동안 허용하면 이 채팅에 보내는 모든 메시지에 적용됩니다.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '‘항상 허용’은 다른 승인 모드를 선택할 때까지 이 스페이스의 이후 작업에도 적용됩니다.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '‘항상 허용’은 다른 승인 모드를 선택하거나 명령에 적힌 파일, package.json 등이 바뀔 때까지 이 스페이스의 이후 작업에도 적용됩니다. 다른 파일이 바뀌는 것은 상관없습니다.',
  'Use a web page': '웹페이지 조작',
  'Click "{name}" on {place}?': '{place}에서 ‘{name}’을(를) 클릭할까요?',
  'Click "{name}" at "{around}" on {place}?': '{place}에서 ‘{around}’의 ‘{name}’을(를) 클릭할까요?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    '{place}에서 ‘{around}’의 버튼 {count}개 중 {number}번째{icon}를 클릭할까요?',
  'Choose "{choice}" at "{name}" on {place}?':
    '{place}의 ‘{name}’에서 ‘{choice}’을(를) 선택할까요?',
  'Open an address on {place} that may change something there?':
    '{place}에서 무언가를 바꿀 수 있는 주소를 열까요?',
  'Fill in "{name}" on {place}?': '{place}에서 ‘{name}’을(를) 입력할까요?',
  'Fill in and send "{name}" on {place}?': '{place}에서 ‘{name}’을(를) 입력하고 보낼까요?',
  'Type what you said for {site} into "{name}" on {place}?':
    '{site}용으로 알려 주신 내용을 {place}의 ‘{name}’에 입력할까요?',
  'Open an address on {place} that contains what you said for {site}?':
    '{site}용으로 알려 주신 내용이 들어 있는 {place} 주소를 열까요?',
  'Pass what you said for {site} on to {name}?':
    '{site}용으로 알려 주신 내용을 {name}에 전달할까요?',
  'Open {place}?': '{place}을(를) 열까요?',
  'Open pages on {place} and fill in fields there?': '{place}의 페이지를 열고 입력란을 채울까요?',
  'Answer this question of {place} with OK?': '{place}의 다음 질문에 ‘확인’으로 답할까요?',
  'Ask the remote agent': '원격 에이전트에 요청',
  'Send this task to {name}?': '이 작업을 {name}에 보낼까요?',
  '{model} gives no answer.': '{model}이(가) 답변하지 않습니다.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    '더 큰 모델이나 도구 사용에 맞게 만들어진 모델이라면 더 잘할 수 있습니다. 설정 > 모델에서 선택하세요.',
  'Ask for less at once, or try another model.':
    '한 번에 요청하는 일을 줄이거나 다른 모델을 사용해 보세요.',
  'Long task': '긴 작업',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    '에이전트가 {count}단계를 진행했지만 아직 끝나지 않았습니다. 계속할까요?',
  "{model} calls its tools in a way that can't be read.": '{model}의 도구 호출을 읽을 수 없습니다.',
  'The service of {model} withholds the answer because of its content rules.':
    '{model} 서비스가 콘텐츠 규칙 때문에 답변을 제공하지 않습니다.',
  '{model} uses its tools wrongly ({reason}).': '{model}이(가) 도구를 잘못 사용합니다({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model}이(가) 진전 없이 같은 단계를 반복합니다.',
  '{reason} Trying again.': '{reason} 다시 시도하는 중입니다.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} 에이전트는 도구 {name} 없이 계속합니다.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model}이(가) 다른 답변을 작성하고 있습니다. 에이전트가 차례를 기다립니다.',
  'All browsers are in use. The agent waits until another task ends.':
    '모든 브라우저가 사용 중입니다. 에이전트가 다른 작업이 끝나기를 기다립니다.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} 에이전트가 기다렸다가 자동으로 계속합니다.',
  'The e-mail address is not valid': '이메일 주소가 올바르지 않습니다',
  'Password must be at least 8 characters': '비밀번호는 8자 이상이어야 합니다',
  'The invitation code is invalid': '초대 코드가 올바르지 않습니다',
  'An account with this e-mail address already exists':
    '이 이메일 주소로 만든 계정이 이미 있습니다',
  'The e-mail address or the password is wrong': '이메일 주소나 비밀번호가 올바르지 않습니다',
  'Mentions of the app': '앱 멘션',
  Messages: '메시지',
  Reactions: '반응',
  Files: '파일',
  'This time has passed. Choose a later one.':
    '이미 지난 시간입니다. 현재 이후의 시간을 선택하세요.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    '이 클라우드 서비스는 이 컴퓨터에서만 실행되며 Slack에 연결되어 있지 않습니다.',
  'The schedule is not valid: {reason}': '일정이 올바르지 않습니다: {reason}',
  'The header pattern is not valid: {pattern}': '헤더 패턴이 올바르지 않습니다: {pattern}',
  'There is no bundle of this name': '이 이름의 번들이 없습니다',
  '"{name}" can\'t be the name of a bundle': '‘{name}’은(는) 번들 이름으로 사용할 수 없습니다',
  'Another Space has published a bundle of this name':
    '다른 스페이스에서 이미 이 이름의 번들을 게시했습니다',
  'There is no such bundle': '이 번들이 없습니다',
  'There is no such version': '이 버전이 없습니다',
  'This profile belongs to another bundle': '이 프로필은 다른 번들의 것입니다',
  'A published version never changes': '게시된 버전은 변경할 수 없습니다',
  "The profile doesn't name {path}": '프로필에 {path}이(가) 적혀 있지 않습니다',
  '{path} was changed meanwhile. Publish again.':
    '그사이 변경된 파일이 있습니다: {path}. 다시 게시하세요.',
  'The bundle has become too large': '번들이 너무 커졌습니다',
  'This is not what was reviewed. Review the bundle again.':
    '검토한 내용과 다릅니다. 번들을 다시 검토하세요.',
  'The file {path} is missing': '파일 {path}이(가) 없습니다',
  'There is no published version with this handle, or it is private':
    '이 핸들로 게시된 버전이 없거나 비공개입니다',
  'This bundle was changed meanwhile. Review it again.':
    '그사이 이 번들이 변경되었습니다. 다시 검토하세요.',
  'The profile was changed meanwhile. Review it again.':
    '그사이 프로필이 변경되었습니다. 다시 검토하세요.',
  'This request has expired': '만료된 요청입니다',
  'Start again in Quelix.': 'Quelix에서 다시 시작하세요.',
  'May Quelix use your {name}?': 'Quelix에서 ‘{name}’을(를) 사용하도록 허용하시겠습니까?',
  'Your agents could then use it for {user}: {rights}.':
    '에이전트가 {user} 계정으로 사용할 수 있게 됩니다: {rights}.',
  Allow: '허용',
  Refuse: '거부',
  Connected: '연결됨',
  'You can close this page and go back to Quelix.': '이 페이지를 닫고 Quelix로 돌아가세요.',
  'Not connected': '연결되지 않음',
  'Quelix may not use it. You can close this page.':
    'Quelix에서 사용할 수 없습니다. 이 페이지를 닫아도 됩니다.',
  "{name} can't be connected in this way": '{name}: 이 방법으로는 연결할 수 없습니다',
  'This service has no sign-in': '이 서비스에는 로그인이 없습니다',
  Connectors: '커넥터',
  Notebook: '메모장',
  'Notes that your agents keep for you from one task to the next.':
    '에이전트가 작업이 바뀌어도 계속 간직하는 메모입니다.',
  'Add a note': '메모 추가',
  'Read the notes': '메모 읽기',
  'Remove a note': '메모 삭제',
  'Notice board': '게시판',
  'Notices for everybody on this computer who knows the key of the board.':
    '이 컴퓨터에서 게시판 키를 아는 모든 사람을 위한 공지입니다.',
  'Key of the board': '게시판 키',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    '{count}자 이상으로 새로 정하거나 전달받은 키를 입력하세요.',
  'The key needs at least {count} characters': '키는 {count}자 이상이어야 합니다',
  'Post a notice': '공지 올리기',
  'Read the notices': '공지 읽기',
  Webhook: '웹훅',
  'Sends messages to an address of yours, such as that of a home automation.':
    '홈 오토메이션 주소처럼 사용자가 정한 주소로 메시지를 보냅니다.',
  Address: '주소',
  'Gets {"text": "…"} by POST.': 'POST로 {"text": "…"}을(를) 받습니다.',
  Token: '토큰',
  'Sent as a bearer token.': 'Bearer 토큰으로 전송됩니다.',
  'The address must begin with http:// or https://':
    '주소는 http:// 또는 https://로 시작해야 합니다',
  'Send a message': '메시지 보내기',
  'World clock': '세계 시계',
  'Tells the date and the time anywhere in the world.': '전 세계의 날짜와 시각을 알려 줍니다.',
  'Tell the time': '시각 확인',
  'Task not found': '작업을 찾을 수 없습니다',
  'This link is invalid': '잘못된 링크입니다',
  'The steps of this task are not on this service': '이 서비스에 이 작업의 단계가 없습니다',
  'Space not found': '스페이스를 찾을 수 없습니다',
  'Project not found': '세션을 찾을 수 없습니다',
  'This session was deleted': '이 세션은 삭제되었습니다',
  'The changes are already in the Space': '변경 사항이 이미 스페이스에 반영되어 있습니다',
  'The desktop is not connected': '데스크톱이 연결되어 있지 않습니다',
  'This link leads to another session': '이 링크는 다른 세션의 링크입니다',
  'Nothing has begun yet': '아직 시작된 것이 없습니다',
  'This link was revoked or has expired': '이 링크는 무효화되었거나 만료되었습니다',
  'Sign in first': '먼저 로그인하세요',
  'Standalone (no model)': '클라우드 없음(모델 없음)',
  'This cloud service has no sign-in for {name}':
    '이 클라우드 서비스는 {name} 로그인을 지원하지 않습니다',
  'The service failed to handle this request': '서비스가 이 요청을 처리하지 못했습니다',
  'No Chromium browser was found on this computer':
    '이 컴퓨터에서 Chromium 계열 브라우저를 찾지 못했습니다',
  'The browser did not answer on port {port}': '브라우저가 포트 {port}에서 응답하지 않았습니다',
  'A browser needs a display, and there is none here':
    '브라우저에는 그래픽 환경이 필요하지만 여기에는 없습니다',
  'The browser ended at once': '브라우저가 바로 종료되었습니다',
  '(no output)': '(출력 없음)',
  'Exit code: {code}': '종료 코드: {code}',
  'none, it was ended by a signal': '없음(신호로 종료됨)',
  'Ended after {count} seconds.': '{count}초 후 종료되었습니다.',
  'All of the output is in {path}': '전체 출력은 {path}에 있습니다',
  '… The rest of the output is not shown.': '… 나머지 출력은 표시되지 않습니다.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git이 중단되었습니다. 나중에 잠금 오류가 표시되면 {path} 파일을 삭제하세요',
  'It needs task {id}, which failed.': '이 작업에 필요한 작업 {id}이(가) 실패했습니다.',
  'This name is too long for this computer: {name}':
    '이 이름은 너무 길어서 이 컴퓨터에서 사용할 수 없습니다: {name}',
  'The disk is full. Free some space and try again.':
    '디스크가 가득 찼습니다. 공간을 확보한 후 다시 시도하세요.',
  'The disk has too little free space for these changes. Free some and try again.':
    '디스크의 여유 공간이 이 변경 사항을 저장하기에 부족합니다. 공간을 확보한 후 다시 시도하세요.',
  'The disk is read-only. Allow writing to it, and try again.':
    '디스크가 읽기 전용입니다. 쓰기를 허용한 후 다시 시도하세요.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix에 {name}에 대한 접근 권한이 없습니다. 권한을 확인한 후 다시 시도하세요.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} 파일이 다른 프로그램에서 열려 있습니다. 그 프로그램에서 닫은 후 다시 시도하세요.',
  'Not found': '찾을 수 없습니다',
  '{name} already exists': '{name}이(가) 이미 있습니다',
  "This can't be done while the installation is {state}":
    '설치의 현재 상태({state})에서는 할 수 없습니다',
};

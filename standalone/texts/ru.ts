/*
 * Supplies the Russian wording of the program's messages as one constant object that pairs English
 * text with its translation. The English sentence itself is the key, so there are no separate
 * message ids, and a key that differs by even a full stop or an apostrophe is a different entry.
 * Names in braces, such as {path} or {count}, mark where a value belongs, and the Russian text
 * repeats them unchanged while moving them to wherever the grammar wants them. Nothing is computed
 * here: the object has no methods, and the imported type only checks its shape at compile time.
 */
import type { Translation } from './translation.ts';

/**
 * When rewording, keep placeholder names as they are; only their position may change. Russian
 * nouns change form with number and gender, so many entries avoid agreeing with the inserted
 * value: with count 5, "… and {count} more lines" becomes "… и ещё строк: 5", which also reads
 * correctly for 1 or 2, and "Файл {path} повреждён" adds a noun for the adjective to agree with.
 * File names, environment variables and commands stay untranslated because they are used
 * literally, as does the example "Run `ls`", whose translation adds that it must be in English.
 * The braces in {"text": "…"} are JSON to display, not a placeholder.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'Файл не является архивом ZIP или повреждён',
  'A skill contains a symbolic link: {path}': 'В навыке есть символическая ссылка: {path}',
  'The archive is protected with a password': 'Архив защищён паролем',
  'The files take more than {size} MB when unpacked':
    'В распакованном виде файлы занимают больше {size} МБ',
  'Not every computer can tell these two names apart: {other} and {name}':
    'Не каждый компьютер различает эти два имени: {other} и {name}',
  'There are more than {count} files in it': 'Файлов в архиве больше {count}',
  'There is no such connector': 'Такого коннектора нет',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    'Файл {path} повреждён или содержит ошибку. Исправьте или удалите его.',
  'The agent backend that comes with Quelix has no such integration.':
    'Серверная часть, которая поставляется с Quelix, не поддерживает эту интеграцию.',
  'A skill that comes with Quelix stays': 'Навыки, которые поставляются с Quelix, удалить нельзя',
  'Skill not found': 'Навык не найден',
  'File not found': 'Файл не найден',
  'The archive holds no SKILL.md with a name and a description':
    'В архиве нет файла SKILL.md с именем и описанием',
  'This is no name of a skill': 'Так навык назвать нельзя',
  'These settings were changed in another window. Look at them again.':
    'Эти настройки изменили в другом окне. Проверьте их ещё раз.',
  'This has been decided already': 'Решение уже принято',
  'This note no longer exists': 'Этой заметки больше нет',
  'This note was changed in another window. Look at it again.':
    'Эту заметку изменили в другом окне. Проверьте её ещё раз.',
  'A note needs a text': 'Заметка не может быть пустой',
  'This text is too long for a note': 'Этот текст слишком длинный для заметки',
  'This memory is full. Archive notes that are no longer needed.':
    'Память заполнена. Отправьте в архив заметки, которые больше не нужны.',
  'The Agent Plugin is no longer there': 'Плагина агента больше нет на месте',
  'For the MCP server {name}': 'Для MCP-сервера {name}',
  'It is switched off.': 'Он отключён.',
  'It names neither a command nor an address.': 'Не указаны ни команда, ни адрес.',
  "It runs files of the plugin, which a profile can't carry.":
    'Он запускает файлы плагина, которые нельзя перенести в профиль.',
  'It needs a secret in its command line or address.':
    'Ему нужен секрет в командной строке или адресе.',
  'Not every computer allows this name for a file: {path}':
    'Не каждый компьютер допускает такое имя файла: {path}',
  "This is another plugin. It isn't imported with this one.":
    'Это другой плагин. Вместе с этим он не импортируется.',
  'This file is no JSON object.': 'Этот файл не содержит объекта JSON.',
  'There is no plugin.json.': 'Файла plugin.json нет.',
  "This is left out. A Space's profile has no place for it.":
    'Это не переносится: в профиле пространства для этого нет места.',
  'It has neither skills nor MCP servers that a Space could use.':
    'В нём нет ни навыков, ни MCP-серверов, которые могло бы использовать пространство.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'MCP-сервер {name} выполняет команду на компьютере каждого, кто им пользуется.',
  'It has no name or no description.': 'Нет имени или описания.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'Плагин агента изменился после проверки. Выберите его ещё раз.',
  "This Agent Plugin can't be converted": 'Этот плагин агента нельзя преобразовать',
  "The cloud service can't be reached": 'Облачный сервис недоступен',
  'The cloud answered with HTTP {status}': 'Облако ответило: HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'Профиль этого пакета изменился при передаче. Ничего не установлено.',
  '{path} was changed on its way. Nothing was installed.':
    'Файл {path} изменился при передаче. Ничего не установлено.',
  'This bundle is too large': 'Этот пакет слишком большой',
  '{path} was changed on this computer. Install the bundle anew.':
    'Файл {path} изменили на этом компьютере. Установите пакет заново.',
  "{name} can't be started, so it can't be approved":
    '{name} не запускается, поэтому одобрить его нельзя',
  'This value was changed meanwhile. Look at it again.':
    'Это значение тем временем изменилось. Проверьте его ещё раз.',
  "The value can't be found in this computer's secret store":
    'Значения нет в хранилище секретов этого компьютера',
  'Still required: {list}': 'Ещё требуется: {list}',
  "The MCP server {name} of this Space can't be started.":
    'MCP-сервер {name} этого пространства не запускается.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'MCP-сервер {name} этого пространства изменился после того, как вы его одобрили.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'MCP-сервер {name} этого пространства не используется: не хватает нужного ему секрета.',
  'This installation is not known on this computer':
    'На этом компьютере нет сведений об этой установке',
  'This installation was changed meanwhile. Look at it again.':
    'Эта установка тем временем изменилась. Проверьте её ещё раз.',
  'Value of {name}': 'Значение {name}',
  'Secret {name} for {server}': 'Секрет {name} для {server}',
  'Folder {name}': 'Папка {name}',
  'Connection to {name}': 'Подключение к {name}',
  'Approval of {name}': 'Одобрение: {name}',
  'The Space profile was changed after this review. Review it again.':
    'Профиль пространства изменился после этой проверки. Проверьте его ещё раз.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    'Похоже, {path} содержит секрет в {places}. Замените его на {placeholder} (так можно писать в «env» и «headers») и выберите файл ещё раз.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'Эти файлы останутся на этом компьютере, потому что они скрыты или содержат ключи: {list}',
  'This file is too large for a bundle': 'Этот файл слишком большой для пакета',
  '{path} was changed after this review. Review it again.':
    'Файл {path} изменился после этой проверки. Проверьте ещё раз.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'Другие не смогут запустить сервер MCP {name}: у них он может выполнить что-то другое. Пусть он запускает файл из публикуемого пакета или одну программу точной версии, например «npx tool@1.2.3», без переменных вроде PATH или NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} только упоминается. Реестр, где его можно взять, не подключён.',
  'This task was interrupted. Resume it to go on.':
    'Эта задача была прервана. Возобновите её, чтобы продолжить.',
  'This session has no open task': 'В этой сессии нет открытой задачи',
  'This question was answered elsewhere.': 'На этот вопрос уже ответили в другом месте.',
  'The task no longer waits for this answer.': 'Задача больше не ждёт этого ответа.',
  'This task was not interrupted': 'Эта задача не прерывалась',
  'Another task is at work in this session': 'В этой сессии уже выполняется другая задача',
  'The task no longer waits for this decision.': 'Задача больше не ждёт этого решения.',
  'The Space profile was changed meanwhile. Look at it again.':
    'Профиль пространства тем временем изменился. Проверьте его ещё раз.',
  'That folder is already used by another Space.': 'Эту папку уже использует другое пространство.',
  'The permissions were changed meanwhile. Look at them again.':
    'Разрешения тем временем изменились. Проверьте их ещё раз.',
  'This folder cannot be reached.': 'Эта папка недоступна.',
  'This file is too large to be shown': 'Этот файл слишком большой для показа',
  'This Git command is not allowed here': 'Эта команда Git здесь не разрешена',
  'This Git command was not confirmed. Preview it first.':
    'Эта команда Git не подтверждена. Сначала откройте её предпросмотр.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'Из-за настройки Git «{setting}» в этой папке команда может сделать что-то другое',
  'Git ended without a reason': 'Git завершился, не назвав причины',
  'The folder of this Space cannot be reached.': 'Папка этого пространства недоступна.',
  'The Git repository of this folder belongs to another user.':
    'Репозиторий Git этой папки принадлежит другому пользователю.',
  "Git can't read this folder: {reason}": 'Git не может прочитать эту папку: {reason}',
  'This folder is the inside of a Git repository.':
    'Эта папка находится внутри служебных данных репозитория Git.',
  'A merge or another Git operation is not finished here.':
    'Здесь не завершено слияние или другая операция Git.',
  'No branch is checked out in this folder.': 'В этой папке не выбрана ни одна ветка.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'Настройка Git «{setting}» этой папки не даёт Quelix сохранять её файлы.',
  'Git is too old. Install a newer version.': 'Версия Git слишком старая. Установите более новую.',
  'Git is not installed.': 'Git не установлен.',
  'No versions were kept of this task': 'Версии этой задачи не сохранялись',
  'The files changed since this list of changes was made':
    'Файлы изменились с тех пор, как был составлен этот список',
  'The versions of this folder are gone': 'Версий этой папки больше нет',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'Для истории версий в этой папке нужен репозиторий Git. Сначала дайте согласие.',
  'No files have changed': 'Ни один файл не изменился',
  'Version history is off for this Space.': 'История версий для этого пространства выключена.',
  'This Space has no folder.': 'У этого пространства нет папки.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'Файлы или версии этого пространства тем временем изменились. Проверьте их ещё раз.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'Модель не использовалась: выполнено только то, что прямо названо в вашем сообщении. Для всего остального выберите модель в разделе «Настройки > Модели».',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'Здесь нет браузера, который мог бы открыть страницу. В приложении для компьютера он есть.',
  'The model': 'Модель',
  '{model} has no room left for its answer.': 'У {model} не осталось места для ответа.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} удерживает в памяти лишь несколько страниц сразу (токенов: {count}), поэтому длинные задачи могут не получиться.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Задайте в настройках Ollama для «Context length» значение {count} или больше либо запустите Ollama с OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'Загрузите модель в LM Studio с «Context Length» {count} или больше.',
  'Start its server with a context of {count} tokens or more.':
    'Запустите её сервер с контекстом от {count} токенов.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'У коннектора {name} больше инструментов, чем вмещает модель. Агентам доступно: {count}. Не вошли: {names}',
  '(The model had no room to finish this answer.)':
    '(Модели не хватило места, чтобы закончить этот ответ.)',
  '(The tool call in this answer was not carried out.)':
    '(Вызов инструмента из этого ответа не был выполнен.)',
  '(The last change to {file} failed.)': '(Не удалось внести последнее изменение в {file}.)',
  '(The last change to a file failed.)': '(Не удалось внести последнее изменение в файл.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(Сервис не передал остаток этого ответа из-за своих правил о содержании.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'По адресу {model} находится веб-страница, а не сервис для программ.',
  'Complete it in Settings > Models.': 'Дополните его в разделе «Настройки > Модели».',
  '{model} broke off its answer.': 'Ответ {model} оборвался.',
  '{model} broke off its answer: {reason}': 'Ответ {model} оборвался: {reason}',
  "{model} can't be reached at {host}.": '{model}: нет связи с {host}.',
  "{model} can't be reached at {host} ({reason}).": '{model}: нет связи с {host} ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    'Модель запущена? Её адрес указан в разделе «Настройки > Модели».',
  'The service of {model} refused the key ({reason}).': 'Сервис {model} не принял ключ ({reason}).',
  'Check it in Settings > Models.': 'Проверьте его в разделе «Настройки > Модели».',
  "The service doesn't know {model} ({reason}).": 'Сервис не знает модель {model} ({reason}).',
  'Check its name and address in Settings > Models.':
    'Проверьте её название и адрес в разделе «Настройки > Модели».',
  'The service of {model} takes no more requests now ({reason}).':
    'Сервис {model} сейчас не принимает новые запросы ({reason}).',
  '{model} failed: {reason}': 'Ошибка {model}: {reason}',
  'You are not signed in with your subscription any more.':
    'Вход по вашей подписке больше не действует.',
  'Sign in again in Settings > Models.': 'Войдите ещё раз в разделе «Настройки > Модели».',
  '"{address}" is not the address of a service.': '«{address}» — не адрес сервиса.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} отвечает, но не вызывает инструменты. Без них агенты работать не могут: выберите другую модель.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} не отвечает уже {count} с. Если модель работает на вашем компьютере, возможно, она ещё загружается: попробуйте немного позже.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} не отвечает уже {count} мин. Возможно, эта модель слишком велика для компьютера, на котором работает.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'Агенты не могут использовать здесь вашу подписку. Выберите другую модель в разделе «Настройки > Модели».',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'Для этого нужна модель, а ни одна не подключена. Выберите её в разделе «Настройки > Модели» и отправьте сообщение ещё раз. Без модели Quelix делает только то, что прямо названо в сообщении по-английски: «Run `ls`» или «Open https://example.com».',
  'The remote agent was not done within {count} seconds.':
    'Удалённый агент не справился за {count} с.',
  'The remote agent failed: {reason}': 'Ошибка удалённого агента: {reason}',
  '{host} does not answer.': '{host} не отвечает.',
  '{host} is no service of remote agents.': 'По адресу {host} нет сервиса удалённых агентов.',
  "{host} can't be reached.": 'Нет связи с {host}.',
  '{host} refused the request: {reason}': '{host} отклонил запрос: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    'Вместо {host} ответила страница «{page}». Возможно, адрес неверен или его блокирует прокси.',
  "{host} can't be reached ({reason}).": 'Нет связи с {host} ({reason}).',
  'the proxy refuses the user name or password': 'прокси не принимает имя пользователя или пароль',
  'Check the key in Settings > Connectors.': 'Проверьте ключ в разделе «Настройки > Коннекторы».',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'Без ключа Querit разрешает лишь несколько десятков запросов в день. Ключ можно указать в разделе «Настройки > Коннекторы».',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Поиск Google закрыт для новых клиентов, а с 1 января 2027 года — для всех. Выберите другой сервис в разделе «Настройки > Коннекторы».',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'Проверьте приложение в разделе «Настройки > Коннекторы». Если оно создано на {address}, запустите Quelix с QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} требует входа в аккаунт. Вместо этого добавьте локальный коннектор с такой командой: {command}',
  'Start an MCP server': 'Запуск MCP-сервера',
  'Start {name} of this Space?': 'Запустить {name} из этого пространства?',
  'Run a command': 'Выполнение команды',
  'Run this command?': 'Выполнить эту команду?',
  "The connector {name} doesn't work: {reason}": 'Коннектор {name} не работает: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'Ещё запускаются коннекторы: {names}. Агенты получат их инструменты, как только они будут готовы.',
  'Waiting for connectors that are still starting.':
    'Ожидание коннекторов, которые ещё запускаются.',
  'The connector {name} has not started yet.': 'Коннектор {name} ещё не запустился.',
  'There is no value for {names}.': 'Нет значения для {names}.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} не принимает ключ. Измените значение {names} и перезапустите Quelix.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} не принимает ключ. Удалите коннектор и добавьте его снова с новым ключом.',
  'Its file with variables cannot be read: {path}':
    'Не удаётся прочитать его файл с переменными: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'Вы можете записать заметку в разделе «Настройки > Память» или включить там автоматическую Память.',
  "{name} isn't installed.": 'Программа {name} не установлена.',
  '{name} ended before it was ready.': 'Программа {name} завершилась, не успев запуститься.',
  'Use {name}': 'Использование {name}',
  'Use {name}: {action}?': 'Использовать {name}: {action}?',
  'Read outside the folder': 'Чтение за пределами папки',
  'Read {path}?': 'Прочитать {path}?',
  'Line {number}:': 'Строка {number}:',
  'Create a file': 'Создание файла',
  'Change a file': 'Изменение файла',
  'Create {path}?': 'Создать {path}?',
  'Change {path}?': 'Изменить {path}?',
  '… and {count} more lines': '… и ещё строк: {count}',
  'Send a Lark message': 'Отправка сообщения в Lark',
  'Send this to the Lark chat {name}?': 'Отправить это в чат Lark {name}?',
  'Keep this note for all your future tasks?': 'Сохранить эту заметку для всех будущих задач?',
  'Keep this note for future tasks in this Space?':
    'Сохранить эту заметку для будущих задач в этом пространстве?',
  'Keep this note for this session?': 'Сохранить эту заметку для этой сессии?',
  'It may run what agents have written: {files}':
    'Команда может запустить файлы, которые написали агенты: {files}',
  'It may run what agents have written: {files} and {count} more':
    'Команда может запустить файлы, которые написали агенты: {files} и ещё {count}',
  'The model thinks: "{reason}"': 'Мнение модели: «{reason}»',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} не умеет надёжно оценивать шаги, поэтому Quelix спрашивает вас.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} слишком медленно оценивает шаги, поэтому Quelix спрашивает вас.',
  'A yes for the task covers only this command.':
    'Разрешение для этого запуска касается только этой команды.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '«Разрешить для этого запуска» позволяет повторять именно эту команду, даже если изменятся файлы, которые она использует.',
  'A yes for the task covers only this file.':
    'Разрешение для этого запуска касается только этого файла.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'Другие программы могут сами запускать этот файл или выполнять то, что в нём написано. Разрешение для этого запуска касается только этого файла.',
  'Let the page on {place} load something from {sites}?':
    'Разрешить странице на {place} загружать данные с {sites}?',
  'A yes for the task covers the whole program of the connector {name}.':
    'Разрешение для этого запуска касается всей программы коннектора {name}.',
  'A yes for the task covers all files that it creates.':
    'Разрешение для этого запуска касается всех создаваемых файлов.',
  'A yes for the task covers everything in this folder.':
    'Разрешение для этого запуска касается всего содержимого этой папки.',
  'A yes for the task covers every call of this tool.':
    'Разрешение для этого запуска касается каждого вызова этого инструмента.',
  'A yes for the task covers all tools of this connector that only read.':
    'Разрешение для этого запуска касается всех инструментов этого коннектора, которые только читают.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'Разрешение для этого запуска касается всех полей в разделе «{around}» на {place}.',
  'A yes for the task covers whatever is entered there.':
    'Разрешение для этого запуска касается всего, что там вводится.',
  'A yes for the task covers every "{name}" on {place}.':
    'Разрешение для этого запуска касается каждого «{name}» на {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'Разрешение для этого запуска касается выбора, сортировки и поиска на {place}.',
  'A yes for the task covers every message to this chat.':
    'Разрешение для этого запуска касается каждого сообщения в этот чат.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '«Разрешать всегда» действует и для следующих задач в этом пространстве, пока вы не выберете другой режим одобрения.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '«Разрешать всегда» действует и для следующих задач в этом пространстве, пока вы не выберете другой режим одобрения или не изменится файл из команды, package.json и т. п. Изменения в других файлах на это не влияют.',
  'Use a web page': 'Действие на веб-странице',
  'Click "{name}" on {place}?': 'Нажать «{name}» на {place}?',
  'Click "{name}" at "{around}" on {place}?': 'Нажать «{name}» рядом с «{around}» на {place}?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    'Нажать кнопку {number} из {count} рядом с «{around}»{icon} на {place}?',
  'Choose "{choice}" at "{name}" on {place}?': 'Выбрать «{choice}» в поле «{name}» на {place}?',
  'Open an address on {place} that may change something there?':
    'Открыть на {place} адрес, который может там что-то изменить?',
  'Fill in "{name}" on {place}?': 'Заполнить «{name}» на {place}?',
  'Fill in and send "{name}" on {place}?': 'Заполнить «{name}» на {place} и отправить?',
  'Type what you said for {site} into "{name}" on {place}?':
    'Ввести в «{name}» на {place} то, что вы указали для {site}?',
  'Open an address on {place} that contains what you said for {site}?':
    'Открыть на {place} адрес, который содержит то, что вы указали для {site}?',
  'Pass what you said for {site} on to {name}?': 'Передать {name} то, что вы указали для {site}?',
  'Open {place}?': 'Открыть {place}?',
  'Open pages on {place} and fill in fields there?':
    'Открывать страницы на {place} и заполнять там поля?',
  'Answer this question of {place} with OK?': 'Ответить «ОК» на этот вопрос сайта {place}?',
  'Ask the remote agent': 'Обращение к удалённому агенту',
  'Send this task to {name}?': 'Отправить эту задачу {name}?',
  '{model} gives no answer.': '{model} не даёт ответа.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'Возможно, лучше справится модель побольше или рассчитанная на работу с инструментами: выберите её в разделе «Настройки > Модели».',
  'Ask for less at once, or try another model.':
    'Попросите о меньшем за один раз или попробуйте другую модель.',
  'Long task': 'Долгая задача',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'Агент ещё не закончил, хотя шагов было уже {count}. Продолжать?',
  "{model} calls its tools in a way that can't be read.":
    '{model} вызывает инструменты так, что вызов нельзя прочитать.',
  'The service of {model} withholds the answer because of its content rules.':
    'Сервис {model} не передаёт ответ из-за своих правил о содержании.',
  '{model} uses its tools wrongly ({reason}).':
    '{model} неправильно использует инструменты ({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model} повторяет одни и те же шаги без результата.',
  '{reason} Trying again.': '{reason} Повторная попытка.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} Агенты продолжают без инструмента {name}.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} отвечает на другие запросы. Агент ждёт своей очереди.',
  'All browsers are in use. The agent waits until another task ends.':
    'Все браузеры заняты. Агент ждёт, пока завершится другая задача.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} Агент подождёт и продолжит сам.',
  'The e-mail address is not valid': 'Недопустимый адрес электронной почты',
  'Password must be at least 8 characters': 'Пароль должен содержать не менее 8 символов',
  'The invitation code is invalid': 'Недействительный код приглашения',
  'An account with this e-mail address already exists':
    'Учётная запись с этим адресом электронной почты уже есть',
  'The e-mail address or the password is wrong': 'Неверный адрес электронной почты или пароль',
  'Mentions of the app': 'Упоминания приложения',
  Messages: 'Сообщения',
  Reactions: 'Реакции',
  Files: 'Файлы',
  'This time has passed. Choose a later one.': 'Это время уже прошло. Выберите более позднее.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'Этот облачный сервис работает только на вашем компьютере и не связан со Slack.',
  'The schedule is not valid: {reason}': 'Недопустимое расписание: {reason}',
  'The header pattern is not valid: {pattern}': 'Недопустимый шаблон заголовка: {pattern}',
  'There is no bundle of this name': 'Пакета с таким именем нет',
  '"{name}" can\'t be the name of a bundle': '«{name}» не может быть именем пакета',
  'Another Space has published a bundle of this name':
    'Другое пространство уже опубликовало пакет с таким именем',
  'There is no such bundle': 'Такого пакета нет',
  'There is no such version': 'Такой версии нет',
  'This profile belongs to another bundle': 'Этот профиль относится к другому пакету',
  'A published version never changes': 'Опубликованная версия больше не меняется',
  "The profile doesn't name {path}": 'Профиль не упоминает {path}',
  '{path} was changed meanwhile. Publish again.':
    'Файл {path} тем временем изменился. Опубликуйте ещё раз.',
  'The bundle has become too large': 'Пакет стал слишком большим',
  'This is not what was reviewed. Review the bundle again.':
    'Проверяли не это. Проверьте пакет ещё раз.',
  'The file {path} is missing': 'Нет файла {path}',
  'There is no published version with this handle, or it is private':
    'Опубликованной версии с таким идентификатором нет, или она закрыта',
  'This bundle was changed meanwhile. Review it again.':
    'Этот пакет тем временем изменился. Проверьте его ещё раз.',
  'The profile was changed meanwhile. Review it again.':
    'Профиль тем временем изменился. Проверьте его ещё раз.',
  'This request has expired': 'Срок этого запроса истёк',
  'Start again in Quelix.': 'Начните заново в Quelix.',
  'May Quelix use your {name}?': 'Разрешить Quelix использовать «{name}»?',
  'Your agents could then use it for {user}: {rights}.':
    'Ваши агенты смогут пользоваться этим от имени {user}: {rights}.',
  Allow: 'Разрешить',
  Refuse: 'Отказать',
  Connected: 'Подключено',
  'You can close this page and go back to Quelix.':
    'Можно закрыть эту страницу и вернуться в Quelix.',
  'Not connected': 'Не подключено',
  'Quelix may not use it. You can close this page.':
    'Quelix не сможет этим пользоваться. Страницу можно закрыть.',
  "{name} can't be connected in this way": '{name} нельзя подключить таким способом',
  'This service has no sign-in': 'У этого сервиса нет входа',
  Connectors: 'Коннекторы',
  Notebook: 'Записная книжка',
  'Notes that your agents keep for you from one task to the next.':
    'Заметки, которые ваши агенты хранят для вас от задачи к задаче.',
  'Add a note': 'Добавить заметку',
  'Read the notes': 'Прочитать заметки',
  'Remove a note': 'Удалить заметку',
  'Notice board': 'Доска объявлений',
  'Notices for everybody on this computer who knows the key of the board.':
    'Объявления для всех пользователей этого компьютера, которые знают ключ доски.',
  'Key of the board': 'Ключ доски',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'Придумайте ключ длиной не менее {count} символов или введите тот, что вам дали.',
  'The key needs at least {count} characters': 'Длина ключа — не менее {count} символов',
  'Post a notice': 'Разместить объявление',
  'Read the notices': 'Прочитать объявления',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'Отправляет сообщения на ваш адрес, например в систему умного дома.',
  Address: 'Адрес',
  'Gets {"text": "…"} by POST.': 'Получает {"text": "…"} методом POST.',
  Token: 'Токен',
  'Sent as a bearer token.': 'Отправляется как токен Bearer.',
  'The address must begin with http:// or https://':
    'Адрес должен начинаться с http:// или https://',
  'Send a message': 'Отправить сообщение',
  'World clock': 'Мировое время',
  'Tells the date and the time anywhere in the world.': 'Сообщает дату и время в любой точке мира.',
  'Tell the time': 'Узнать время',
  'Task not found': 'Задача не найдена',
  'This link is invalid': 'Эта ссылка недействительна',
  'The steps of this task are not on this service': 'На этом сервисе нет шагов этой задачи',
  'Space not found': 'Пространство не найдено',
  'Project not found': 'Сессия не найдена',
  'This session was deleted': 'Эта сессия удалена',
  'The changes are already in the Space': 'Изменения уже внесены в Пространство',
  'The desktop is not connected': 'Компьютер не подключён',
  'This link leads to another session': 'Эта ссылка ведёт в другую сессию',
  'Nothing has begun yet': 'Ещё ничего не начато',
  'This link was revoked or has expired': 'Эта ссылка отозвана, или её срок истёк',
  'Sign in first': 'Сначала войдите',
  'Standalone (no model)': 'Без облака (нет модели)',
  'This cloud service has no sign-in for {name}':
    'Этот облачный сервис не поддерживает вход в {name}',
  'The service failed to handle this request': 'Сервису не удалось обработать этот запрос',
  'No Chromium browser was found on this computer':
    'На этом компьютере не найден браузер на основе Chromium',
  'The browser did not answer on port {port}': 'Браузер не ответил на порту {port}',
  'A browser needs a display, and there is none here':
    'Браузеру нужна графическая среда, а здесь её нет',
  'The browser ended at once': 'Браузер сразу же закрылся',
  '(no output)': '(нет вывода)',
  'Exit code: {code}': 'Код завершения: {code}',
  'none, it was ended by a signal': 'нет, процесс завершён сигналом',
  'Ended after {count} seconds.': 'Остановлено через {count} с.',
  'All of the output is in {path}': 'Весь вывод сохранён в {path}',
  '… The rest of the output is not shown.': '… Остальной вывод не показан.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Работа Git была прервана. Если позже он сообщит о блокировке, удалите {path}',
  'It needs task {id}, which failed.': 'Для этого нужна задача {id}, которая не удалась.',
  'This name is too long for this computer: {name}':
    'Это имя слишком длинное для этого компьютера: {name}',
  'The disk is full. Free some space and try again.':
    'Диск заполнен. Освободите место и попробуйте ещё раз.',
  'The disk has too little free space for these changes. Free some and try again.':
    'На диске недостаточно свободного места для этих изменений. Освободите место и попробуйте ещё раз.',
  'The disk is read-only. Allow writing to it, and try again.':
    'Диск доступен только для чтения. Разрешите запись и попробуйте ещё раз.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'У Quelix нет доступа к {name}. Проверьте права доступа и попробуйте ещё раз.',
  '{name} is open in another program. Close it there, and try again.':
    'Файл {name} открыт в другой программе. Закройте его там и попробуйте ещё раз.',
  'Not found': 'Не найдено',
  '{name} already exists': '{name} уже существует',
  "This can't be done while the installation is {state}":
    'Это невозможно при текущем состоянии установки ({state})',
};

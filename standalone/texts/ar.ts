/*
 * Holds the Arabic wording of the messages that the service shows, as one plain object without any
 * logic. The English text itself is the key, so a caller names a message by its English wording,
 * as in `say('File not found')`. Names in braces, such as `{path}`, are filled in later and may
 * stand at another place in the Arabic sentence. The `Translation` type has the compiler check the
 * object against what a language must provide.
 */
import type { Translation } from './translation.ts';

/**
 * A key must stay exactly the text that callers use, and a placeholder must keep its Latin name.
 * Commands, setting names and the sample `{"text": "…"}` are literal and stay untranslated. Some
 * values begin with an invisible right-to-left mark, as for "Git is not installed.": without it, a
 * text that starts with a Latin name could be laid out from left to right. Arabic nouns change
 * with the number before them, so some entries put `{count}` after a label instead, as in "… and
 * {count} more lines", where any number fits.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing': 'الملف ليس أرشيف ZIP أو أنه غير مكتمل',
  'A skill contains a symbolic link: {path}': 'تحتوي مهارة على رابط رمزي: {path}',
  'The archive is protected with a password': 'الأرشيف محمي بكلمة مرور',
  'The files take more than {size} MB when unpacked':
    'يتجاوز حجم الملفات بعد فك الضغط {size} ميغابايت',
  'Not every computer can tell these two names apart: {other} and {name}':
    'لا تميّز بعض أجهزة الكمبيوتر بين هذين الاسمين: {other} و{name}',
  'There are more than {count} files in it': 'عدد الملفات فيه يتجاوز {count}',
  'There is no such connector': 'هذا الموصل غير موجود',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    'الملف {path} تالف أو يحتوي على خطأ. صحّحه أو احذفه.',
  'The agent backend that comes with Quelix has no such integration.':
    'لا توفر الخدمة الخلفية للوكلاء المرفقة مع Quelix هذا التكامل.',
  'A skill that comes with Quelix stays': 'لا يمكن حذف المهارات المرفقة مع Quelix',
  'Skill not found': 'المهارة غير موجودة',
  'File not found': 'الملف غير موجود',
  'The archive holds no SKILL.md with a name and a description':
    'لا يحتوي الأرشيف على ملف SKILL.md له اسم ووصف',
  'This is no name of a skill': 'لا يصلح هذا اسمًا لمهارة',
  'These settings were changed in another window. Look at them again.':
    'عُدّلت هذه الإعدادات في نافذة أخرى. راجعها من جديد.',
  'This has been decided already': 'حُسم هذا الأمر من قبل',
  'This note no longer exists': 'لم تعد هذه الملاحظة موجودة',
  'This note was changed in another window. Look at it again.':
    'عُدّلت هذه الملاحظة في نافذة أخرى. راجعها من جديد.',
  'A note needs a text': 'لا يمكن أن تكون الملاحظة فارغة',
  'This text is too long for a note': 'هذا النص أطول من أن يكون ملاحظة',
  'This memory is full. Archive notes that are no longer needed.':
    'هذه الذاكرة ممتلئة. أرشف الملاحظات التي لم تعد تحتاج إليها.',
  'The Agent Plugin is no longer there': 'لم يعد Agent Plugin موجودًا في مكانه',
  'For the MCP server {name}': 'لخادم MCP {name}',
  'It is switched off.': 'معطَّل.',
  'It names neither a command nor an address.': 'لا يحدد أمرًا ولا عنوانًا.',
  "It runs files of the plugin, which a profile can't carry.":
    'يشغّل ملفات من الإضافة لا يمكن تضمينها في الملف التعريفي.',
  'It needs a secret in its command line or address.': 'يحتاج إلى سر في سطر الأوامر أو في العنوان.',
  'Not every computer allows this name for a file: {path}':
    'لا تسمح بعض أجهزة الكمبيوتر بهذا الاسم لملف: {path}',
  "This is another plugin. It isn't imported with this one.":
    'هذه إضافة أخرى، ولن تُستورد مع هذه الإضافة.',
  'This file is no JSON object.': 'هذا الملف ليس كائن JSON.',
  'There is no plugin.json.': 'لا يوجد ملف plugin.json.',
  "This is left out. A Space's profile has no place for it.":
    'لم يُؤخذ هذا، إذ لا مكان له في الملف التعريفي للمساحة.',
  'It has neither skills nor MCP servers that a Space could use.':
    'لا يحتوي على مهارات ولا خوادم MCP يمكن لمساحة استخدامها.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'يشغّل خادم MCP {name} أمرًا على كمبيوتر كل من يستخدمه.',
  'It has no name or no description.': 'ينقصه الاسم أو الوصف.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'تغيّر Agent Plugin منذ مراجعته. اختره من جديد.',
  "This Agent Plugin can't be converted": 'لا يمكن تحويل Agent Plugin هذا',
  "The cloud service can't be reached": 'تعذر الوصول إلى الخدمة السحابية',
  'The cloud answered with HTTP {status}': 'ردّت الخدمة السحابية بـ HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'تغيّر الملف التعريفي لحزمة Bundle هذه أثناء النقل. لم يُثبَّت شيء.',
  '{path} was changed on its way. Nothing was installed.': 'تغيّر {path} أثناء النقل. لم يُثبَّت شيء.',
  'This bundle is too large': 'حزمة Bundle هذه كبيرة جدًا',
  '{path} was changed on this computer. Install the bundle anew.':
    'عُدّل {path} على هذا الكمبيوتر. ثبّت حزمة Bundle من جديد.',
  "{name} can't be started, so it can't be approved":
    'لا يمكن تشغيل {name}، لذا لا يمكن الموافقة عليه',
  'This value was changed meanwhile. Look at it again.':
    'تغيّرت هذه القيمة في هذه الأثناء. راجعها من جديد.',
  "The value can't be found in this computer's secret store":
    'لا توجد القيمة في مخزن الأسرار على هذا الكمبيوتر',
  'Still required: {list}': 'لا يزال مطلوبًا: {list}',
  "The MCP server {name} of this Space can't be started.":
    'لا يمكن تشغيل خادم MCP {name} في هذه المساحة.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'تغيّر خادم MCP {name} في هذه المساحة منذ موافقتك عليه.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'لا يُستخدم خادم MCP {name} في هذه المساحة: ينقصه سر يحتاج إليه.',
  'This installation is not known on this computer': 'هذا التثبيت غير معروف على هذا الكمبيوتر',
  'This installation was changed meanwhile. Look at it again.':
    'تغيّر هذا التثبيت في هذه الأثناء. راجعه من جديد.',
  'Value of {name}': 'قيمة {name}',
  'Secret {name} for {server}': 'السر {name} لـ {server}',
  'Folder {name}': 'المجلد {name}',
  'Connection to {name}': 'الاتصال بـ {name}',
  'Approval of {name}': 'الموافقة على {name}',
  'The Space profile was changed after this review. Review it again.':
    'تغيّر الملف التعريفي للمساحة بعد هذه المراجعة. راجعه من جديد.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    'يبدو أن {path} يحتوي على سر في {places}. استبدله بـ {placeholder}، الذي يمكن وضعه في "env" و"headers"، ثم اختر الملف من جديد.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'تبقى هذه الملفات على هذا الكمبيوتر لأنها مخفية أو تحتوي على مفاتيح: {list}',
  'This file is too large for a bundle': 'هذا الملف أكبر من أن تتسع له حزمة Bundle',
  '{path} was changed after this review. Review it again.':
    'تغيّر {path} بعد هذه المراجعة. أعد المراجعة.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'لا يمكن للآخرين تشغيل خادم MCP {name}، لأنه قد يشغّل لديهم شيئًا آخر. اجعله يشغّل ملفًا من حزمة Bundle، أو حزمة برمجية واحدة بإصدار محدد مثل "npx tool@1.2.3"، من دون متغيرات مثل PATH أو NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    'ذُكر {name} بالاسم فقط. لا يوجد سجل عام متصل يوفره.',
  'This task was interrupted. Resume it to go on.': 'انقطعت هذه المهمة. استأنفها للمتابعة.',
  'This session has no open task': 'لا توجد مهمة مفتوحة في هذه الجلسة',
  'This question was answered elsewhere.': 'تمت الإجابة عن هذا السؤال في مكان آخر.',
  'The task no longer waits for this answer.': 'لم تعد المهمة تنتظر هذه الإجابة.',
  'This task was not interrupted': 'لم تنقطع هذه المهمة',
  'Another task is at work in this session': 'تُنفَّذ مهمة أخرى في هذه الجلسة',
  'The task no longer waits for this decision.': 'لم تعد المهمة تنتظر هذا القرار.',
  'The Space profile was changed meanwhile. Look at it again.':
    'تغيّر الملف التعريفي للمساحة في هذه الأثناء. راجعه من جديد.',
  'That folder is already used by another Space.': 'تستخدم مساحة أخرى هذا المجلد بالفعل.',
  'The permissions were changed meanwhile. Look at them again.':
    'تغيّرت الأذونات في هذه الأثناء. راجعها من جديد.',
  'This folder cannot be reached.': 'تعذر الوصول إلى هذا المجلد.',
  'This file is too large to be shown': 'هذا الملف أكبر من أن يُعرض',
  'This Git command is not allowed here': 'أمر Git هذا غير مسموح به هنا',
  'This Git command was not confirmed. Preview it first.':
    'لم يُؤكَّد أمر Git هذا. اعرض معاينته أولًا.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'قد يجعل إعداد Git «{setting}» في هذا المجلد الأمرَ يفعل شيئًا آخر',
  'Git ended without a reason': 'انتهى Git دون ذكر السبب',
  'The folder of this Space cannot be reached.': 'تعذر الوصول إلى مجلد هذه المساحة.',
  'The Git repository of this folder belongs to another user.':
    'مستودع Git لهذا المجلد يخص مستخدمًا آخر.',
  "Git can't read this folder: {reason}": 'لا يستطيع Git قراءة هذا المجلد: {reason}',
  'This folder is the inside of a Git repository.': 'هذا المجلد جزء داخلي من مستودع Git.',
  'A merge or another Git operation is not finished here.':
    'هنا عملية دمج أو عملية Git أخرى لم تكتمل.',
  'No branch is checked out in this folder.': 'لا يوجد فرع مفتوح في هذا المجلد.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'يمنع إعداد Git «{setting}» في هذا المجلد Quelix من حفظ ملفاته.',
  'Git is too old. Install a newer version.': 'إصدار Git قديم جدًا. ثبّت إصدارًا أحدث.',
  'Git is not installed.': '‏Git غير مثبّت.',
  'No versions were kept of this task': 'لم تُحفظ إصدارات لهذه المهمة',
  'The files changed since this list of changes was made': 'تغيّرت الملفات منذ إعداد هذه القائمة',
  'The versions of this folder are gone': 'لم تعد إصدارات هذا المجلد موجودة',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'يحتاج سجل الإصدارات إلى مستودع Git في هذا المجلد. وافق على ذلك أولًا.',
  'No files have changed': 'لم يتغير أي ملف',
  'Version history is off for this Space.': 'سجل الإصدارات متوقف لهذه المساحة.',
  'This Space has no folder.': 'ليس لهذه المساحة مجلد.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'تغيّرت ملفات هذه المساحة أو إصداراتها في هذه الأثناء. راجعها من جديد.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'لم يُستخدم أي نموذج: نُفّذ فقط ما تذكره رسالتك حرفيًا. لأي شيء آخر اختر نموذجًا من الإعدادات > النماذج.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'لا يوجد هنا متصفح يمكنه فتح صفحة. يوفر تطبيق سطح المكتب متصفحًا لوكلائه.',
  'The model': 'النموذج',
  '{model} has no room left for its answer.': 'لم يبق لدى {model} متسع لإجابته.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    'لا يستطيع {model} أن يتذكر سوى بضع صفحات في المرة الواحدة (الرموز: {count})، لذا قد تفشل المهام الطويلة.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'اضبط «Context length» في إعدادات Ollama على {count} أو أكثر، أو شغّله مع OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'حمّله في LM Studio مع «Context Length» بقيمة {count} أو أكثر.',
  'Start its server with a context of {count} tokens or more.':
    'شغّل خادمه بسياق يبلغ {count} رمز أو أكثر.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'لدى الموصل {name} أدوات أكثر مما يتسع له النموذج. يحصل الوكلاء على {count} منها. المستبعد: {names}',
  '(The model had no room to finish this answer.)': '(لم يبق للنموذج متسع لإكمال هذه الإجابة.)',
  '(The tool call in this answer was not carried out.)':
    '(لم يُنفَّذ استدعاء الأداة الوارد في هذه الإجابة.)',
  '(The last change to {file} failed.)': '(فشل آخر تعديل على {file}.)',
  '(The last change to a file failed.)': '(فشل آخر تعديل على ملف.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(حجبت الخدمة بقية هذه الإجابة بسبب قواعد المحتوى لديها.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'عنوان {model} يؤدي إلى صفحة ويب، لا إلى خدمة للبرامج.',
  'Complete it in Settings > Models.': 'أكمله في الإعدادات > النماذج.',
  '{model} broke off its answer.': 'قطع {model} إجابته.',
  '{model} broke off its answer: {reason}': 'قطع {model} إجابته: {reason}',
  "{model} can't be reached at {host}.": 'تعذر الوصول إلى {model} على {host}.',
  "{model} can't be reached at {host} ({reason}).":
    'تعذر الوصول إلى {model} على {host} ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    'هل هو قيد التشغيل؟ تجد عنوانه في الإعدادات > النماذج.',
  'The service of {model} refused the key ({reason}).': 'رفضت خدمة {model} المفتاح ({reason}).',
  'Check it in Settings > Models.': 'تحقق منه في الإعدادات > النماذج.',
  "The service doesn't know {model} ({reason}).": 'لا تعرف الخدمة {model} ({reason}).',
  'Check its name and address in Settings > Models.':
    'تحقق من اسمه وعنوانه في الإعدادات > النماذج.',
  'The service of {model} takes no more requests now ({reason}).':
    'لا تقبل خدمة {model} طلبات أخرى الآن ({reason}).',
  '{model} failed: {reason}': 'فشل {model}: {reason}',
  'You are not signed in with your subscription any more.': 'لم تعد مسجّل الدخول باشتراكك.',
  'Sign in again in Settings > Models.': 'سجّل الدخول من جديد في الإعدادات > النماذج.',
  '"{address}" is not the address of a service.': '«{address}» ليس عنوان خدمة.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    'يجيب {model} لكنه لا يستدعي أي أدوات. لا يستطيع الوكلاء العمل بدونها: اختر نموذجًا آخر.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    'لم يُجب {model} خلال {count} ثانية. إن كان يعمل على هذا الكمبيوتر فربما لا يزال قيد التحميل: حاول مرة أخرى بعد قليل.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    'لم يُجب {model} خلال {count} دقائق. ربما كان أكبر من أن يعمل على الكمبيوتر الذي يشغّله.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'لا يستطيع الوكلاء استخدام اشتراكك هنا. اختر نموذجًا آخر من الإعدادات > النماذج.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'يحتاج هذا إلى نموذج، ولا يوجد نموذج متصل. اختر نموذجًا من الإعدادات > النماذج ثم أرسل رسالتك من جديد. من دون نموذج لا ينفذ Quelix إلا ما تذكره الرسالة حرفيًا وبالإنجليزية: «Run `ls`» أو «Open https://example.com».',
  'The remote agent was not done within {count} seconds.':
    'لم ينته الوكيل البعيد خلال {count} ثانية.',
  'The remote agent failed: {reason}': 'فشل الوكيل البعيد: {reason}',
  '{host} does not answer.': '‏{host} لا يستجيب.',
  '{host} is no service of remote agents.': '‏{host} ليس خدمة وكلاء بعيدين.',
  "{host} can't be reached.": 'تعذر الوصول إلى {host}.',
  '{host} refused the request: {reason}': 'رفض {host} الطلب: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    'ردّت الصفحة «{page}» بدلاً من {host}. قد يكون العنوان غير صحيح، أو يحجبه بروكسي.',
  "{host} can't be reached ({reason}).": 'تعذر الوصول إلى {host} ({reason}).',
  'the proxy refuses the user name or password': 'يرفض البروكسي اسم المستخدم أو كلمة المرور',
  'Check the key in Settings > Connectors.': 'تحقق من المفتاح في الإعدادات > الموصلات.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'من دون مفتاح، لا يسمح Querit إلا ببضع عشرات من عمليات البحث في اليوم. يمكنك إدخال مفتاح في الإعدادات > الموصلات.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'بحث Google مغلق أمام العملاء الجدد، وأمام الجميع ابتداءً من 1 يناير 2027. اختر خدمة أخرى في الإعدادات > الموصلات.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'تحقق من التطبيق في الإعدادات > الموصلات. إذا أُنشئ في {address} فشغّل Quelix مع QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    'يتطلب {host} تسجيل الدخول. أضف بدلًا من ذلك موصلًا محليًا بهذا الأمر: {command}',
  'Start an MCP server': 'تشغيل خادم MCP',
  'Start {name} of this Space?': 'هل تريد تشغيل {name} من هذه المساحة؟',
  'Run a command': 'تنفيذ أمر',
  'Run this command?': 'هل تريد تنفيذ هذا الأمر؟',
  "The connector {name} doesn't work: {reason}": 'الموصل {name} لا يعمل: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'موصلات ما زالت قيد التشغيل: {names}. سيحصل الوكلاء على أدواتها فور جاهزيتها.',
  'Waiting for connectors that are still starting.': 'في انتظار موصلات ما زالت قيد التشغيل.',
  'The connector {name} has not started yet.': 'لم يبدأ تشغيل الموصل {name} بعد.',
  'There is no value for {names}.': 'لا توجد قيمة لـ {names}.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    'رفض {host} المفتاح. غيّر قيمة {names} ثم أعد تشغيل Quelix.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    'رفض {host} المفتاح. احذف الموصل ثم أضفه من جديد بالمفتاح الجديد.',
  'Its file with variables cannot be read: {path}': 'تتعذر قراءة ملف المتغيرات الخاص به: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'يمكنك كتابة الملاحظة في الإعدادات > الذاكرة، أو تشغيل الذاكرة التلقائية هناك.',
  "{name} isn't installed.": '‏{name} غير مثبّت.',
  '{name} ended before it was ready.': 'انتهى {name} قبل أن يصبح جاهزًا.',
  'Use {name}': 'استخدام {name}',
  'Use {name}: {action}?': 'هل تريد استخدام {name}: {action}؟',
  'Read outside the folder': 'القراءة خارج المجلد',
  'Read {path}?': 'هل تريد قراءة {path}؟',
  'Line {number}:': 'السطر {number}:',
  'Create a file': 'إنشاء ملف',
  'Change a file': 'تعديل ملف',
  'Create {path}?': 'هل تريد إنشاء {path}؟',
  'Change {path}?': 'هل تريد تعديل {path}؟',
  '… and {count} more lines': '… وأسطر أخرى عددها {count}',
  'Send a Lark message': 'إرسال رسالة Lark',
  'Send this to the Lark chat {name}?': 'هل تريد إرسال هذا إلى محادثة Lark {name}؟',
  'Keep this note for all your future tasks?': 'هل تريد حفظ هذه الملاحظة لجميع مهامك القادمة؟',
  'Keep this note for future tasks in this Space?':
    'هل تريد حفظ هذه الملاحظة للمهام القادمة في هذه المساحة؟',
  'Keep this note for this session?': 'هل تريد حفظ هذه الملاحظة لهذه الجلسة؟',
  'It may run what agents have written: {files}': 'قد يشغّل هذا الأمر ملفات كتبها الوكلاء: {files}',
  'It may run what agents have written: {files} and {count} more':
    'قد يشغّل هذا الأمر ملفات كتبها الوكلاء: {files} و{count} غيرها',
  'The model thinks: "{reason}"': 'رأي النموذج: «{reason}»',
  "{model} can't judge steps reliably, so Quelix asks you.":
    'لا يستطيع {model} تقييم الخطوات بشكل موثوق، لذلك يسألك Quelix.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} أبطأ من أن يقيّم الخطوات، لذلك يسألك Quelix.',
  'A yes for the task covers only this command.': 'السماح لهذه المهمة يشمل هذا الأمر فقط.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '«السماح لهذه المهمة» يسمح بهذا الأمر نفسه مجددًا، حتى لو تغيّرت الملفات التي يستخدمها.',
  'A yes for the task covers only this file.': 'السماح لهذه المهمة يشمل هذا الملف فقط.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'قد تشغّل برامج أخرى هذا الملف أو تتبع ما فيه من تلقاء نفسها. السماح لهذه المهمة يشمل هذا الملف فقط.',
  'Let the page on {place} load something from {sites}?':
    'هل تسمح للصفحة على {place} بتحميل محتوى من {sites}؟',
  'A yes for the task covers the whole program of the connector {name}.':
    'السماح لهذه المهمة يشمل برنامج الموصل {name} كاملًا.',
  'A yes for the task covers all files that it creates.':
    'السماح لهذه المهمة يشمل كل الملفات التي تنشئها.',
  'A yes for the task covers everything in this folder.':
    'السماح لهذه المهمة يشمل كل ما في هذا المجلد.',
  'A yes for the task covers every call of this tool.':
    'السماح لهذه المهمة يشمل كل استدعاء لهذه الأداة.',
  'A yes for the task covers all tools of this connector that only read.':
    'السماح لهذه المهمة يشمل كل أدوات هذا الموصل التي تقرأ فقط.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'السماح لهذه المهمة يشمل كل الحقول في «{around}» على {place}.',
  'A yes for the task covers whatever is entered there.':
    'السماح لهذه المهمة يشمل كل ما يُدخَل هناك.',
  'A yes for the task covers every "{name}" on {place}.':
    'السماح لهذه المهمة يشمل كل «{name}» في {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'السماح لهذه المهمة يشمل الاختيار والفرز والبحث في {place}.',
  'A yes for the task covers every message to this chat.':
    'السماح لهذه المهمة يشمل كل رسالة إلى هذه المحادثة.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    'يشمل «السماح دائمًا» المهام القادمة في هذه المساحة أيضًا، إلى أن تختار وضع موافقة آخر.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    'يشمل «السماح دائمًا» المهام القادمة في هذه المساحة أيضًا، إلى أن تختار وضع موافقة آخر أو يتغيّر ملف مذكور في الأمر أو package.json أو ما شابه. أما تغيّر الملفات الأخرى فلا يؤثر في ذلك.',
  'Use a web page': 'استخدام صفحة ويب',
  'Click "{name}" on {place}?': 'هل تريد النقر على «{name}» في {place}؟',
  'Click "{name}" at "{around}" on {place}?':
    'هل تريد النقر على «{name}» عند «{around}» في {place}؟',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    'هل تريد النقر على الزر {number} من {count} عند «{around}»{icon} في {place}؟',
  'Choose "{choice}" at "{name}" on {place}?': 'هل تريد اختيار «{choice}» في «{name}» على {place}؟',
  'Open an address on {place} that may change something there?':
    'هل تريد فتح عنوان على {place} قد يغيّر شيئًا هناك؟',
  'Fill in "{name}" on {place}?': 'هل تريد ملء «{name}» في {place}؟',
  'Fill in and send "{name}" on {place}?': 'هل تريد ملء «{name}» في {place} وإرساله؟',
  'Type what you said for {site} into "{name}" on {place}?':
    'هل تريد كتابة ما ذكرته من أجل {site} في «{name}» على {place}؟',
  'Open an address on {place} that contains what you said for {site}?':
    'هل تريد فتح عنوان على {place} يتضمن ما ذكرته من أجل {site}؟',
  'Pass what you said for {site} on to {name}?': 'هل تريد تمرير ما ذكرته من أجل {site} إلى {name}؟',
  'Open {place}?': 'هل تريد فتح {place}؟',
  'Open pages on {place} and fill in fields there?':
    'هل تريد فتح صفحات في {place} وملء الحقول فيها؟',
  'Answer this question of {place} with OK?': 'هل تريد الإجابة عن سؤال {place} هذا بـ«موافق»؟',
  'Ask the remote agent': 'الاستعانة بالوكيل البعيد',
  'Send this task to {name}?': 'هل تريد إرسال هذه المهمة إلى {name}؟',
  '{model} gives no answer.': 'لا يجيب {model}.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'قد ينجح نموذج أكبر أو نموذج مخصص لاستخدام الأدوات: اختر واحدًا من الإعدادات > النماذج.',
  'Ask for less at once, or try another model.': 'اطلب أقل في المرة الواحدة، أو جرّب نموذجًا آخر.',
  'Long task': 'مهمة طويلة',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'بلغ عدد الخطوات التي نفّذها الوكيل {count} ولم ينتهِ بعد. هل يتابع؟',
  "{model} calls its tools in a way that can't be read.":
    'يستدعي {model} أدواته بطريقة لا يمكن قراءتها.',
  'The service of {model} withholds the answer because of its content rules.':
    'تحجب خدمة {model} الإجابة بسبب قواعد المحتوى لديها.',
  '{model} uses its tools wrongly ({reason}).': 'يستخدم {model} أدواته بطريقة خاطئة ({reason}).',
  '{model} repeats the same steps without getting any further.':
    'يكرر {model} الخطوات نفسها دون أي تقدم.',
  '{reason} Trying again.': '{reason} جارٍ إعادة المحاولة.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} يواصل الوكلاء العمل من دون الأداة {name}.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} مشغول بإجابات أخرى. ينتظر الوكيل دوره.',
  'All browsers are in use. The agent waits until another task ends.':
    'جميع المتصفحات قيد الاستخدام. ينتظر الوكيل انتهاء مهمة أخرى.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} ينتظر الوكيل ثم يتابع من تلقاء نفسه.',
  'The e-mail address is not valid': 'عنوان البريد الإلكتروني غير صالح',
  'Password must be at least 8 characters': 'يجب ألا تقل كلمة المرور عن 8 أحرف',
  'The invitation code is invalid': 'رمز الدعوة غير صالح',
  'An account with this e-mail address already exists': 'يوجد حساب بهذا البريد الإلكتروني بالفعل',
  'The e-mail address or the password is wrong': 'البريد الإلكتروني أو كلمة المرور غير صحيحة',
  'Mentions of the app': 'الإشارات إلى التطبيق',
  Messages: 'الرسائل',
  Reactions: 'التفاعلات',
  Files: 'الملفات',
  'This time has passed. Choose a later one.': 'انقضى هذا الوقت. اختر وقتًا لاحقًا.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'تعمل هذه الخدمة السحابية على هذا الكمبيوتر فقط وليست متصلة بـ Slack.',
  'The schedule is not valid: {reason}': 'الجدول الزمني غير صالح: {reason}',
  'The header pattern is not valid: {pattern}': 'نمط الترويسة غير صالح: {pattern}',
  'There is no bundle of this name': 'لا توجد حزمة Bundle بهذا الاسم',
  '"{name}" can\'t be the name of a bundle': 'لا يصلح «{name}» اسمًا لحزمة Bundle',
  'Another Space has published a bundle of this name': 'نشرت مساحة أخرى حزمة Bundle بهذا الاسم',
  'There is no such bundle': 'حزمة Bundle هذه غير موجودة',
  'There is no such version': 'هذا الإصدار غير موجود',
  'This profile belongs to another bundle': 'هذا الملف التعريفي يخص حزمة Bundle أخرى',
  'A published version never changes': 'لا يتغير الإصدار المنشور أبدًا',
  "The profile doesn't name {path}": 'لا يذكر الملف التعريفي {path}',
  '{path} was changed meanwhile. Publish again.': 'تغيّر {path} في هذه الأثناء. انشر من جديد.',
  'The bundle has become too large': 'أصبحت حزمة Bundle كبيرة جدًا',
  'This is not what was reviewed. Review the bundle again.':
    'ليس هذا ما تمت مراجعته. راجع حزمة Bundle من جديد.',
  'The file {path} is missing': 'الملف {path} مفقود',
  'There is no published version with this handle, or it is private':
    'لا يوجد إصدار منشور بهذا المعرّف، أو أنه خاص',
  'This bundle was changed meanwhile. Review it again.':
    'تغيّرت حزمة Bundle هذه في هذه الأثناء. راجعها من جديد.',
  'The profile was changed meanwhile. Review it again.':
    'تغيّر الملف التعريفي في هذه الأثناء. راجعه من جديد.',
  'This request has expired': 'انتهت صلاحية هذا الطلب',
  'Start again in Quelix.': 'ابدأ من جديد في Quelix.',
  'May Quelix use your {name}?': 'هل تسمح لـ Quelix باستخدام «{name}»؟',
  'Your agents could then use it for {user}: {rights}.':
    'سيتمكن وكلاؤك من استخدامه نيابة عن {user}: {rights}.',
  Allow: 'سماح',
  Refuse: 'رفض',
  Connected: 'متصل',
  'You can close this page and go back to Quelix.': 'يمكنك إغلاق هذه الصفحة والعودة إلى Quelix.',
  'Not connected': 'غير متصل',
  'Quelix may not use it. You can close this page.':
    'لن يتمكن Quelix من استخدامه. يمكنك إغلاق هذه الصفحة.',
  "{name} can't be connected in this way": 'لا يمكن ربط {name} بهذه الطريقة',
  'This service has no sign-in': 'لا تتيح هذه الخدمة تسجيل الدخول',
  Connectors: 'الموصلات',
  Notebook: 'دفتر الملاحظات',
  'Notes that your agents keep for you from one task to the next.':
    'ملاحظات يحتفظ بها وكلاؤك لك من مهمة إلى أخرى.',
  'Add a note': 'إضافة ملاحظة',
  'Read the notes': 'قراءة الملاحظات',
  'Remove a note': 'إزالة ملاحظة',
  'Notice board': 'لوحة الإعلانات',
  'Notices for everybody on this computer who knows the key of the board.':
    'إعلانات لكل من يعرف مفتاح اللوحة على هذا الكمبيوتر.',
  'Key of the board': 'مفتاح اللوحة',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'ابتكر مفتاحًا لا يقل عن {count} أحرف، أو استخدم المفتاح الذي أُعطي لك.',
  'The key needs at least {count} characters': 'يجب ألا يقل المفتاح عن {count} أحرف',
  'Post a notice': 'نشر إعلان',
  'Read the notices': 'قراءة الإعلانات',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'يرسل رسائل إلى عنوان تملكه، مثل عنوان نظام منزلك الذكي.',
  Address: 'العنوان',
  'Gets {"text": "…"} by POST.': 'يتلقى {"text": "…"} عبر POST.',
  Token: 'الرمز',
  'Sent as a bearer token.': 'يُرسل كرمز Bearer.',
  'The address must begin with http:// or https://': 'يجب أن يبدأ العنوان بـ http:// أو https://',
  'Send a message': 'إرسال رسالة',
  'World clock': 'الساعة العالمية',
  'Tells the date and the time anywhere in the world.':
    'تخبرك بالتاريخ والوقت في أي مكان في العالم.',
  'Tell the time': 'معرفة الوقت',
  'Task not found': 'المهمة غير موجودة',
  'This link is invalid': 'هذا الرابط غير صالح',
  'The steps of this task are not on this service': 'خطوات هذه المهمة ليست على هذه الخدمة',
  'Space not found': 'المساحة غير موجودة',
  'Project not found': 'الجلسة غير موجودة',
  'This session was deleted': 'حُذفت هذه الجلسة',
  'The changes are already in the Space': 'التغييرات موجودة بالفعل في المساحة',
  'The desktop is not connected': 'الكمبيوتر غير متصل',
  'This link leads to another session': 'يؤدي هذا الرابط إلى جلسة أخرى',
  'Nothing has begun yet': 'لم يبدأ شيء بعد',
  'This link was revoked or has expired': 'أُبطل هذا الرابط أو انتهت صلاحيته',
  'Sign in first': 'سجّل الدخول أولًا',
  'Standalone (no model)': 'بلا سحابة (لا يوجد نموذج)',
  'This cloud service has no sign-in for {name}':
    'لا تتيح هذه الخدمة السحابية تسجيل الدخول إلى {name}',
  'The service failed to handle this request': 'تعذر على الخدمة معالجة هذا الطلب',
  'No Chromium browser was found on this computer': 'لم يُعثر على متصفح Chromium على هذا الكمبيوتر',
  'The browser did not answer on port {port}': 'لم يستجب المتصفح على المنفذ {port}',
  'A browser needs a display, and there is none here':
    'يحتاج المتصفح إلى واجهة رسومية، ولا توجد واجهة هنا',
  'The browser ended at once': 'أُغلق المتصفح فورًا',
  '(no output)': '(لا توجد مخرجات)',
  'Exit code: {code}': 'رمز الخروج: {code}',
  'none, it was ended by a signal': 'لا يوجد، أُنهي بإشارة',
  'Ended after {count} seconds.': 'أُنهي بعد {count} ثانية.',
  'All of the output is in {path}': 'المخرجات كاملةً في {path}',
  '… The rest of the output is not shown.': '… لا يظهر باقي المخرجات.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'تمت مقاطعة Git. إذا أبلغ لاحقًا عن وجود قفل، فاحذف {path}',
  'It needs task {id}, which failed.': 'تحتاج إلى المهمة {id} التي فشلت.',
  'This name is too long for this computer: {name}':
    'هذا الاسم أطول مما يسمح به هذا الكمبيوتر: {name}',
  'The disk is full. Free some space and try again.':
    'القرص ممتلئ. أفرغ بعض المساحة ثم حاول مرة أخرى.',
  'The disk has too little free space for these changes. Free some and try again.':
    'المساحة الخالية على القرص لا تكفي لهذه التغييرات. أفرغ بعض المساحة ثم حاول مرة أخرى.',
  'The disk is read-only. Allow writing to it, and try again.':
    'القرص للقراءة فقط. اسمح بالكتابة عليه ثم حاول مرة أخرى.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'لا يملك Quelix إذن الوصول إلى {name}. تحقق من الأذونات ثم حاول مرة أخرى.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} مفتوح في برنامج آخر. أغلقه هناك ثم حاول مرة أخرى.',
  'Not found': 'غير موجود',
  '{name} already exists': '‏{name} موجود بالفعل',
  "This can't be done while the installation is {state}":
    'لا يمكن فعل ذلك في الحالة الحالية للتثبيت ({state})',
};

/**
 * Maps English user-facing messages to German, with the English sentence itself as the key, so
 * rewording a key, even by one character, makes it a different entry. Names in braces, such as
 * {path} or {count}, recur unchanged in the German text but may move: 'Choose "{choice}" at
 * "{name}" on {place}?' becomes a sentence that starts with {place}. The braces in 'Gets {"text":
 * "…"} by POST.' are literal JSON. Some entries are follow-up sentences whose German pronouns fit
 * a noun from another entry: "Prüfen Sie ihn" under 'Check it in Settings > Models.' agrees with
 * "Schlüssel", so reusing such a key after another noun gives wrong grammar.
 */
export const texts = {
  'The file is no ZIP archive, or a part of it is missing':
    'Die Datei ist kein ZIP-Archiv oder unvollständig',
  'A skill contains a symbolic link: {path}': 'Ein Skill enthält eine Verknüpfung: {path}',
  'The archive is protected with a password': 'Das Archiv ist mit einem Passwort geschützt',
  'The files take more than {size} MB when unpacked':
    'Die Dateien belegen entpackt mehr als {size} MB',
  'Not every computer can tell these two names apart: {other} and {name}':
    'Nicht jeder Computer kann diese beiden Namen unterscheiden: {other} und {name}',
  'There are more than {count} files in it': 'Es sind mehr als {count} Dateien darin',
  'There is no such connector': 'Diesen Konnektor gibt es nicht',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} ist beschädigt oder enthält einen Fehler. Korrigieren oder löschen Sie die Datei.',
  'The agent backend that comes with Quelix has no such integration.':
    'Der mit Quelix gelieferte Hintergrunddienst bietet diese Integration nicht.',
  'A skill that comes with Quelix stays':
    'Skills, die mit Quelix geliefert werden, lassen sich nicht löschen',
  'Skill not found': 'Skill nicht gefunden',
  'File not found': 'Datei nicht gefunden',
  'The archive holds no SKILL.md with a name and a description':
    'Das Archiv enthält keine SKILL.md mit Namen und Beschreibung',
  'This is no name of a skill': 'Das ist kein gültiger Name für einen Skill',
  'These settings were changed in another window. Look at them again.':
    'Diese Einstellungen wurden in einem anderen Fenster geändert. Sehen Sie sie sich noch einmal an.',
  'This has been decided already': 'Darüber wurde bereits entschieden',
  'This note no longer exists': 'Diese Notiz gibt es nicht mehr',
  'This note was changed in another window. Look at it again.':
    'Diese Notiz wurde in einem anderen Fenster geändert. Sehen Sie sie sich noch einmal an.',
  'A note needs a text': 'Eine Notiz braucht einen Text',
  'This text is too long for a note': 'Dieser Text ist zu lang für eine Notiz',
  'This memory is full. Archive notes that are no longer needed.':
    'Der Speicher ist voll. Archivieren Sie Notizen, die Sie nicht mehr brauchen.',
  'The Agent Plugin is no longer there': 'Das Agent-Plugin ist nicht mehr vorhanden',
  'For the MCP server {name}': 'Für den MCP-Server {name}',
  'It is switched off.': 'Er ist ausgeschaltet.',
  'It names neither a command nor an address.':
    'Es ist weder ein Befehl noch eine Adresse angegeben.',
  "It runs files of the plugin, which a profile can't carry.":
    'Er führt Dateien des Plugins aus, die ein Profil nicht mitnehmen kann.',
  'It needs a secret in its command line or address.':
    'Er braucht ein Geheimnis in seiner Befehlszeile oder Adresse.',
  'Not every computer allows this name for a file: {path}':
    'Nicht jeder Computer erlaubt diesen Dateinamen: {path}',
  "This is another plugin. It isn't imported with this one.":
    'Das ist ein anderes Plugin. Es wird nicht mitimportiert.',
  'This file is no JSON object.': 'Diese Datei ist kein JSON-Objekt.',
  'There is no plugin.json.': 'Es gibt keine plugin.json.',
  "This is left out. A Space's profile has no place for it.":
    'Dies wird ausgelassen: Im Profil eines Arbeitsbereichs gibt es keinen Platz dafür.',
  'It has neither skills nor MCP servers that a Space could use.':
    'Es enthält weder Fähigkeiten noch MCP-Server, die ein Space verwenden könnte.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'Der MCP-Server {name} führt auf dem Computer jedes Nutzers einen Befehl aus.',
  'It has no name or no description.': 'Name oder Beschreibung fehlt.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'Das Agent-Plugin hat sich seit der Prüfung geändert. Wählen Sie es noch einmal aus.',
  "This Agent Plugin can't be converted": 'Dieses Agent-Plugin kann nicht umgewandelt werden',
  "The cloud service can't be reached": 'Der Cloud-Dienst ist nicht erreichbar',
  'The cloud answered with HTTP {status}': 'Die Cloud hat mit HTTP {status} geantwortet',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'Das Profil dieses Bundles wurde unterwegs verändert. Es wurde nichts installiert.',
  '{path} was changed on its way. Nothing was installed.':
    '{path} wurde unterwegs verändert. Es wurde nichts installiert.',
  'This bundle is too large': 'Dieses Bundle ist zu groß',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} wurde auf diesem Computer geändert. Installieren Sie das Bundle neu.',
  "{name} can't be started, so it can't be approved":
    '{name} kann nicht gestartet und daher auch nicht genehmigt werden',
  'This value was changed meanwhile. Look at it again.':
    'Dieser Wert wurde inzwischen geändert. Sehen Sie ihn sich noch einmal an.',
  "The value can't be found in this computer's secret store":
    'Der Wert ist im Schlüsselspeicher dieses Computers nicht zu finden',
  'Still required: {list}': 'Es fehlt noch: {list}',
  "The MCP server {name} of this Space can't be started.":
    'Der MCP-Server {name} dieses Space kann nicht gestartet werden.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'Der MCP-Server {name} dieses Space wurde geändert, seit Sie ihn genehmigt haben.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'Der MCP-Server {name} dieses Space wird nicht verwendet: Ihm fehlt ein Geheimnis.',
  'This installation is not known on this computer':
    'Diese Installation ist auf diesem Computer nicht bekannt',
  'This installation was changed meanwhile. Look at it again.':
    'Diese Installation wurde inzwischen geändert. Sehen Sie sie sich noch einmal an.',
  'Value of {name}': 'Wert von {name}',
  'Secret {name} for {server}': 'Geheimnis {name} für {server}',
  'Folder {name}': 'Ordner {name}',
  'Connection to {name}': 'Verbindung mit {name}',
  'Approval of {name}': 'Genehmigung von {name}',
  'The Space profile was changed after this review. Review it again.':
    'Das Space-Profil wurde nach dieser Prüfung geändert. Prüfen Sie es noch einmal.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} enthält offenbar ein Geheimnis in {places}. Ersetzen Sie es durch {placeholder}, das in „env“ und „headers“ stehen kann, und wählen Sie die Datei noch einmal aus.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'Diese Dateien bleiben auf diesem Computer, weil sie versteckt sind oder Schlüssel enthalten: {list}',
  'This file is too large for a bundle': 'Diese Datei ist zu groß für ein Bundle',
  '{path} was changed after this review. Review it again.':
    '{path} wurde nach dieser Prüfung geändert. Prüfen Sie noch einmal.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'Andere können den MCP-Server {name} nicht starten, weil er bei ihnen etwas anderes ausführen könnte. Lassen Sie ihn eine Datei des Bundles oder genau ein Paket in fester Version ausführen, etwa „npx tool@1.2.3“, ohne Variablen wie PATH oder NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} wird nur genannt. Es ist keine Registry verbunden, die es liefern könnte.',
  'This task was interrupted. Resume it to go on.':
    'Diese Aufgabe wurde unterbrochen. Setzen Sie sie fort, damit es weitergeht.',
  'This session has no open task': 'In dieser Sitzung läuft keine Aufgabe',
  'This question was answered elsewhere.': 'Diese Frage wurde an anderer Stelle beantwortet.',
  'The task no longer waits for this answer.': 'Die Aufgabe wartet nicht mehr auf diese Antwort.',
  'This task was not interrupted': 'Diese Aufgabe wurde nicht unterbrochen',
  'Another task is at work in this session':
    'In dieser Sitzung ist bereits eine andere Aufgabe in Arbeit',
  'The task no longer waits for this decision.':
    'Die Aufgabe wartet nicht mehr auf diese Entscheidung.',
  'The Space profile was changed meanwhile. Look at it again.':
    'Das Space-Profil wurde inzwischen geändert. Sehen Sie es sich noch einmal an.',
  'That folder is already used by another Space.':
    'Dieser Ordner wird bereits von einem anderen Space verwendet.',
  'The permissions were changed meanwhile. Look at them again.':
    'Die Berechtigungen wurden inzwischen geändert. Sehen Sie sie sich noch einmal an.',
  'This folder cannot be reached.': 'Dieser Ordner ist nicht erreichbar.',
  'This file is too large to be shown': 'Diese Datei ist zu groß, um angezeigt zu werden',
  'This Git command is not allowed here': 'Dieser Git-Befehl ist hier nicht erlaubt',
  'This Git command was not confirmed. Preview it first.':
    'Dieser Git-Befehl wurde nicht bestätigt. Lassen Sie sich zuerst die Vorschau anzeigen.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'Wegen der Git-Einstellung „{setting}“ dieses Ordners könnte der Befehl etwas anderes tun',
  'Git ended without a reason': 'Git wurde ohne Angabe eines Grundes beendet',
  'The folder of this Space cannot be reached.': 'Der Ordner dieses Space ist nicht erreichbar.',
  'The Git repository of this folder belongs to another user.':
    'Das Git-Repository dieses Ordners gehört einem anderen Benutzer.',
  "Git can't read this folder: {reason}": 'Git kann diesen Ordner nicht lesen: {reason}',
  'This folder is the inside of a Git repository.':
    'Dieser Ordner ist das Innere eines Git-Repositorys.',
  'A merge or another Git operation is not finished here.':
    'Hier ist ein Merge oder ein anderer Git-Vorgang noch nicht abgeschlossen.',
  'No branch is checked out in this folder.': 'In diesem Ordner ist kein Branch ausgecheckt.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'Die Git-Einstellung „{setting}“ dieses Ordners hindert Quelix daran, seine Dateien zu sichern.',
  'Git is too old. Install a newer version.':
    'Git ist zu alt. Installieren Sie eine neuere Version.',
  'Git is not installed.': 'Git ist nicht installiert.',
  'No versions were kept of this task': 'Von dieser Aufgabe wurden keine Versionen aufgehoben',
  'The files changed since this list of changes was made':
    'Die Dateien haben sich geändert, seit diese Liste erstellt wurde',
  'The versions of this folder are gone': 'Die Versionen dieses Ordners sind nicht mehr vorhanden',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'Die Versionsgeschichte braucht ein Git-Repository in diesem Ordner. Stimmen Sie dem zuerst zu.',
  'No files have changed': 'Es haben sich keine Dateien geändert',
  'Version history is off for this Space.':
    'Für diesen Space ist die Versionsgeschichte ausgeschaltet.',
  'This Space has no folder.': 'Dieser Space hat keinen Ordner.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'Die Dateien oder Versionen dieses Space haben sich inzwischen geändert. Sehen Sie sie sich noch einmal an.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'Es wurde kein Modell verwendet: Nur was Ihre Nachricht wörtlich nennt, wurde ausgeführt. Für alles andere wählen Sie unter Einstellungen > Modelle ein Modell aus.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'Hier gibt es keinen Browser, der eine Seite öffnen könnte. Die Desktop-App bringt einen für ihre Agenten mit.',
  'The model': 'Das Modell',
  '{model} has no room left for its answer.': '{model} hat keinen Platz mehr für die Antwort.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} kann sich nur wenige Seiten auf einmal merken ({count} Token), deshalb können längere Aufgaben scheitern.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Stellen Sie „Context length“ in den Einstellungen von Ollama auf {count} oder mehr, oder starten Sie es mit OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'Laden Sie es in LM Studio mit einer „Context Length“ von {count} oder mehr.',
  'Start its server with a context of {count} tokens or more.':
    'Starten Sie den Server mit einem Kontext von {count} Token oder mehr.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'Der Konnektor {name} hat mehr Werkzeuge, als im Modell Platz haben. Die Agenten bekommen {count} davon. Es fehlen: {names}',
  '(The model had no room to finish this answer.)':
    '(Das Modell hatte keinen Platz mehr, um diese Antwort zu beenden.)',
  '(The tool call in this answer was not carried out.)':
    '(Der Werkzeugaufruf in dieser Antwort wurde nicht ausgeführt.)',
  '(The last change to {file} failed.)': '(Die letzte Änderung an {file} ist fehlgeschlagen.)',
  '(The last change to a file failed.)': '(Die letzte Änderung an einer Datei ist fehlgeschlagen.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(Der Dienst hat den Rest dieser Antwort wegen seiner Inhaltsregeln zurückgehalten.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'Die Adresse von {model} führt zu einer Webseite, nicht zu einer Schnittstelle für Programme.',
  'Complete it in Settings > Models.': 'Ergänzen Sie sie unter Einstellungen > Modelle.',
  '{model} broke off its answer.': '{model} hat die Antwort abgebrochen.',
  '{model} broke off its answer: {reason}': '{model} hat die Antwort abgebrochen: {reason}',
  "{model} can't be reached at {host}.": '{model} ist unter {host} nicht erreichbar.',
  "{model} can't be reached at {host} ({reason}).":
    '{model} ist unter {host} nicht erreichbar ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    'Läuft es? Seine Adresse steht unter Einstellungen > Modelle.',
  'The service of {model} refused the key ({reason}).':
    'Der Dienst von {model} hat den Schlüssel abgelehnt ({reason}).',
  'Check it in Settings > Models.': 'Prüfen Sie ihn unter Einstellungen > Modelle.',
  "The service doesn't know {model} ({reason}).": 'Der Dienst kennt {model} nicht ({reason}).',
  'Check its name and address in Settings > Models.':
    'Prüfen Sie Name und Adresse unter Einstellungen > Modelle.',
  'The service of {model} takes no more requests now ({reason}).':
    'Der Dienst von {model} nimmt gerade keine Anfragen mehr an ({reason}).',
  '{model} failed: {reason}': '{model} ist gescheitert: {reason}',
  'You are not signed in with your subscription any more.':
    'Sie sind nicht mehr mit Ihrem Abonnement angemeldet.',
  'Sign in again in Settings > Models.': 'Melden Sie sich unter Einstellungen > Modelle wieder an.',
  '"{address}" is not the address of a service.':
    '„{address}“ ist nicht die Adresse eines Dienstes.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} antwortet, ruft aber keine Werkzeuge auf. Ohne sie können Agenten nicht arbeiten: Wählen Sie ein anderes Modell.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} hat innerhalb von {count} Sekunden nicht geantwortet. Wenn es auf Ihrem Computer läuft, wird es vielleicht noch geladen: Versuchen Sie es etwas später noch einmal.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} hat innerhalb von {count} Minuten nicht geantwortet. Vielleicht ist es zu groß für den Computer, auf dem es läuft.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'Die Agenten können Ihr Abonnement hier nicht nutzen. Wählen Sie unter Einstellungen > Modelle ein anderes Modell.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'Dafür wird ein Modell gebraucht, und es ist keines verbunden. Wählen Sie unter Einstellungen > Modelle eines aus und senden Sie Ihre Nachricht noch einmal. Ohne Modell tut Quelix nur, was eine Nachricht wörtlich und auf Englisch nennt: „Run `ls`“ oder „Open https://example.com“.',
  'The remote agent was not done within {count} seconds.':
    'Der Remote-Agent war nach {count} Sekunden noch nicht fertig.',
  'The remote agent failed: {reason}': 'Der Remote-Agent ist gescheitert: {reason}',
  '{host} does not answer.': '{host} antwortet nicht.',
  '{host} is no service of remote agents.': 'Unter {host} gibt es keine Remote-Agenten.',
  "{host} can't be reached.": '{host} ist nicht erreichbar.',
  '{host} refused the request: {reason}': '{host} hat die Anfrage abgelehnt: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '„{page}“ hat anstelle von {host} geantwortet. Vielleicht stimmt die Adresse nicht, oder ein Proxy blockiert sie.',
  "{host} can't be reached ({reason}).": '{host} ist nicht erreichbar ({reason}).',
  'the proxy refuses the user name or password':
    'der Proxy lehnt den Benutzernamen oder das Passwort ab',
  'Check the key in Settings > Connectors.':
    'Prüfen Sie den Schlüssel unter Einstellungen > Konnektoren.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'Ohne Schlüssel erlaubt Querit nur einige Dutzend Suchen am Tag. Unter Einstellungen > Konnektoren können Sie einen eintragen.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'Die Suche von Google ist für neue Kunden geschlossen, ab dem 1. Januar 2027 für alle. Wählen Sie unter Einstellungen > Konnektoren einen anderen Dienst.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'Prüfen Sie die App unter Einstellungen > Konnektoren. Wenn sie bei {address} angelegt wurde, starten Sie Quelix mit QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    'Bei {host} müssen Sie sich anmelden. Fügen Sie stattdessen einen lokalen Konnektor mit diesem Befehl hinzu: {command}',
  'Start an MCP server': 'MCP-Server starten',
  'Start {name} of this Space?': '{name} aus diesem Space starten?',
  'Run a command': 'Befehl ausführen',
  'Run this command?': 'Diesen Befehl ausführen?',
  "The connector {name} doesn't work: {reason}":
    'Der Konnektor {name} funktioniert nicht: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'Konnektoren, die noch starten: {names}. Die Agenten bekommen ihre Werkzeuge, sobald sie bereit sind.',
  'Waiting for connectors that are still starting.':
    'Es wird auf Konnektoren gewartet, die noch starten.',
  'The connector {name} has not started yet.': 'Der Konnektor {name} ist noch nicht gestartet.',
  'There is no value for {names}.': 'Für {names} gibt es keinen Wert.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} hat den Schlüssel abgelehnt. Ändern Sie den Wert von {names}, und starten Sie Quelix neu.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} hat den Schlüssel abgelehnt. Löschen Sie den Konnektor, und fügen Sie ihn mit dem neuen Schlüssel wieder hinzu.',
  'Its file with variables cannot be read: {path}':
    'Seine Datei mit Variablen lässt sich nicht lesen: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'Sie können die Notiz unter Einstellungen > Speicher eintragen oder dort Auto-Memory einschalten.',
  "{name} isn't installed.": '{name} ist nicht installiert.',
  '{name} ended before it was ready.': '{name} wurde beendet, bevor es bereit war.',
  'Use {name}': '{name} verwenden',
  'Use {name}: {action}?': '{name} verwenden: {action}?',
  'Read outside the folder': 'Außerhalb des Ordners lesen',
  'Read {path}?': '{path} lesen?',
  'Line {number}:': 'Zeile {number}:',
  'Create a file': 'Datei erstellen',
  'Change a file': 'Datei ändern',
  'Create {path}?': '{path} erstellen?',
  'Change {path}?': '{path} ändern?',
  '… and {count} more lines': '… und {count} weitere Zeilen',
  'Send a Lark message': 'Lark-Nachricht senden',
  'Send this to the Lark chat {name}?': 'Dies an den Lark-Chat {name} senden?',
  'Keep this note for all your future tasks?': 'Diese Notiz für alle künftigen Aufgaben behalten?',
  'Keep this note for future tasks in this Space?':
    'Diese Notiz für künftige Aufgaben in diesem Space behalten?',
  'Keep this note for this session?': 'Diese Notiz für diese Sitzung behalten?',
  'It may run what agents have written: {files}':
    'Der Befehl führt möglicherweise Dateien aus, die Agenten geschrieben haben: {files}',
  'It may run what agents have written: {files} and {count} more':
    'Der Befehl führt möglicherweise Dateien aus, die Agenten geschrieben haben: {files} und {count} weitere',
  'The model thinks: "{reason}"': 'Das Modell meint: „{reason}“',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} kann Schritte nicht zuverlässig beurteilen. Deshalb fragt Quelix Sie.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} ist zu langsam, um Schritte zu beurteilen. Deshalb fragt Quelix Sie.',
  'A yes for the task covers only this command.':
    'Ein Ja für diesen Vorgang gilt nur für diesen Befehl.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '„Zulassen für diesen Vorgang“ erlaubt genau diesen Befehl bis zum Ende des Vorgangs, auch wenn sich Dateien ändern, die er verwendet.',
  'A yes for the task covers only this file.':
    'Ein Ja für diesen Vorgang gilt nur für diese Datei.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'Andere Programme können diese Datei von selbst ausführen oder befolgen, was darin steht. Ein Ja für diesen Vorgang gilt nur für diese Datei.',
  'Let the page on {place} load something from {sites}?':
    'Darf die Seite auf {place} etwas von {sites} laden?',
  'A yes for the task covers the whole program of the connector {name}.':
    'Ein Ja für diesen Vorgang gilt für das ganze Programm des Konnektors {name}.',
  'A yes for the task covers all files that it creates.':
    'Ein Ja für diesen Vorgang gilt für alle Dateien, die dabei entstehen.',
  'A yes for the task covers everything in this folder.':
    'Ein Ja für diesen Vorgang gilt für alles in diesem Ordner.',
  'A yes for the task covers every call of this tool.':
    'Ein Ja für diesen Vorgang gilt für jeden Aufruf dieses Werkzeugs.',
  'A yes for the task covers all tools of this connector that only read.':
    'Ein Ja für diesen Vorgang gilt für alle Werkzeuge dieses Konnektors, die nur lesen.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'Ein Ja für diesen Vorgang gilt für alle Felder bei „{around}“ auf {place}.',
  'A yes for the task covers whatever is entered there.':
    'Ein Ja für diesen Vorgang gilt für alles, was dort eingegeben wird.',
  'A yes for the task covers every "{name}" on {place}.':
    'Ein Ja für diesen Vorgang gilt für jedes „{name}“ auf {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'Ein Ja für diesen Vorgang gilt für das Auswählen, Sortieren und Suchen auf {place}.',
  'A yes for the task covers every message to this chat.':
    'Ein Ja für diesen Vorgang gilt für jede Nachricht an diesen Chat.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '„Immer erlauben“ gilt auch für spätere Aufgaben in diesem Space, bis Sie einen anderen Genehmigungsmodus wählen.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '„Immer erlauben“ gilt auch für spätere Aufgaben in diesem Space, bis Sie einen anderen Genehmigungsmodus wählen oder sich eine Datei im Befehl, package.json oder Ähnliches ändert. Änderungen an anderen Dateien spielen keine Rolle.',
  'Use a web page': 'Webseite bedienen',
  'Click "{name}" on {place}?': 'Auf {place} auf „{name}“ klicken?',
  'Click "{name}" at "{around}" on {place}?': 'Auf {place} auf „{name}“ bei „{around}“ klicken?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    'Auf {place} auf Schaltfläche {number} von {count} bei „{around}“{icon} klicken?',
  'Choose "{choice}" at "{name}" on {place}?': 'Auf {place} bei „{name}“ „{choice}“ wählen?',
  'Open an address on {place} that may change something there?':
    'Auf {place} eine Adresse öffnen, die dort etwas ändern kann?',
  'Fill in "{name}" on {place}?': 'Auf {place} „{name}“ ausfüllen?',
  'Fill in and send "{name}" on {place}?': 'Auf {place} „{name}“ ausfüllen und absenden?',
  'Type what you said for {site} into "{name}" on {place}?':
    '„{name}“ auf {place} mit dem ausfüllen, was Sie für {site} angegeben haben?',
  'Open an address on {place} that contains what you said for {site}?':
    'Auf {place} eine Adresse öffnen, die enthält, was Sie für {site} angegeben haben?',
  'Pass what you said for {site} on to {name}?':
    'Was Sie für {site} angegeben haben, an {name} weitergeben?',
  'Open {place}?': '{place} öffnen?',
  'Open pages on {place} and fill in fields there?':
    'Auf {place} Seiten öffnen und Felder ausfüllen?',
  'Answer this question of {place} with OK?': 'Diese Frage von {place} mit „OK“ beantworten?',
  'Ask the remote agent': 'Remote-Agenten beauftragen',
  'Send this task to {name}?': 'Diese Aufgabe an {name} senden?',
  '{model} gives no answer.': '{model} gibt keine Antwort.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'Ein größeres Modell oder eines, das für Werkzeuge gemacht ist, kommt vielleicht besser zurecht: Wählen Sie eines unter Einstellungen > Modelle.',
  'Ask for less at once, or try another model.':
    'Verlangen Sie weniger auf einmal, oder versuchen Sie es mit einem anderen Modell.',
  'Long task': 'Lange Aufgabe',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'Der Agent hat {count} Schritte gemacht und ist noch nicht fertig. Soll er weitermachen?',
  "{model} calls its tools in a way that can't be read.":
    '{model} ruft seine Werkzeuge so auf, dass es nicht zu lesen ist.',
  'The service of {model} withholds the answer because of its content rules.':
    'Der Dienst von {model} hält die Antwort wegen seiner Inhaltsregeln zurück.',
  '{model} uses its tools wrongly ({reason}).':
    '{model} verwendet seine Werkzeuge falsch ({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model} wiederholt dieselben Schritte, ohne weiterzukommen.',
  '{reason} Trying again.': '{reason} Neuer Versuch.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} Die Agenten machen ohne das Werkzeug {name} weiter.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} ist mit anderen Antworten beschäftigt. Der Agent wartet, bis er an der Reihe ist.',
  'All browsers are in use. The agent waits until another task ends.':
    'Alle Browser sind belegt. Der Agent wartet, bis eine andere Aufgabe endet.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} Der Agent wartet und macht dann von selbst weiter.',
  'The e-mail address is not valid': 'Die E-Mail-Adresse ist ungültig',
  'Password must be at least 8 characters': 'Das Passwort muss mindestens 8 Zeichen lang sein',
  'The invitation code is invalid': 'Der Einladungscode ist ungültig',
  'An account with this e-mail address already exists':
    'Mit dieser E-Mail-Adresse gibt es bereits ein Konto',
  'The e-mail address or the password is wrong': 'E-Mail-Adresse oder Passwort ist falsch',
  'Mentions of the app': 'Erwähnungen der App',
  Messages: 'Nachrichten',
  Reactions: 'Reaktionen',
  Files: 'Dateien',
  'This time has passed. Choose a later one.':
    'Dieser Zeitpunkt ist vorbei. Wählen Sie einen späteren.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'Dieser Cloud-Dienst läuft nur auf Ihrem Computer und ist nicht mit Slack verbunden.',
  'The schedule is not valid: {reason}': 'Der Zeitplan ist ungültig: {reason}',
  'The header pattern is not valid: {pattern}': 'Das Header-Muster ist ungültig: {pattern}',
  'There is no bundle of this name': 'Ein Bundle mit diesem Namen gibt es nicht',
  '"{name}" can\'t be the name of a bundle': '„{name}“ kann nicht der Name eines Bundles sein',
  'Another Space has published a bundle of this name':
    'Ein anderer Space hat bereits ein Bundle mit diesem Namen veröffentlicht',
  'There is no such bundle': 'Dieses Bundle gibt es nicht',
  'There is no such version': 'Diese Version gibt es nicht',
  'This profile belongs to another bundle': 'Dieses Profil gehört zu einem anderen Bundle',
  'A published version never changes': 'Eine veröffentlichte Version ändert sich nicht mehr',
  "The profile doesn't name {path}": 'Das Profil nennt {path} nicht',
  '{path} was changed meanwhile. Publish again.':
    '{path} wurde inzwischen geändert. Veröffentlichen Sie noch einmal.',
  'The bundle has become too large': 'Das Bundle ist zu groß geworden',
  'This is not what was reviewed. Review the bundle again.':
    'Das ist nicht, was geprüft wurde. Prüfen Sie das Bundle noch einmal.',
  'The file {path} is missing': 'Die Datei {path} fehlt',
  'There is no published version with this handle, or it is private':
    'Mit diesem Handle gibt es keine veröffentlichte Version, oder sie ist privat',
  'This bundle was changed meanwhile. Review it again.':
    'Dieses Bundle wurde inzwischen geändert. Prüfen Sie es noch einmal.',
  'The profile was changed meanwhile. Review it again.':
    'Das Profil wurde inzwischen geändert. Prüfen Sie es noch einmal.',
  'This request has expired': 'Diese Anfrage ist abgelaufen',
  'Start again in Quelix.': 'Beginnen Sie in Quelix noch einmal von vorn.',
  'May Quelix use your {name}?': 'Darf Quelix auf „{name}“ zugreifen?',
  'Your agents could then use it for {user}: {rights}.':
    'Ihre Agenten könnten es dann für {user} verwenden: {rights}.',
  Allow: 'Erlauben',
  Refuse: 'Ablehnen',
  Connected: 'Verbunden',
  'You can close this page and go back to Quelix.':
    'Sie können diese Seite schließen und zu Quelix zurückkehren.',
  'Not connected': 'Nicht verbunden',
  'Quelix may not use it. You can close this page.':
    'Quelix darf nicht darauf zugreifen. Sie können diese Seite schließen.',
  "{name} can't be connected in this way": '{name} lässt sich auf diese Weise nicht verbinden',
  'This service has no sign-in': 'Dieser Dienst hat keine Anmeldung',
  Connectors: 'Konnektoren',
  Notebook: 'Notizbuch',
  'Notes that your agents keep for you from one task to the next.':
    'Notizen, die sich Ihre Agenten von einer Aufgabe zur nächsten merken.',
  'Add a note': 'Notiz hinzufügen',
  'Read the notes': 'Notizen lesen',
  'Remove a note': 'Notiz entfernen',
  'Notice board': 'Schwarzes Brett',
  'Notices for everybody on this computer who knows the key of the board.':
    'Aushänge für alle an diesem Computer, die den Schlüssel des Bretts kennen.',
  'Key of the board': 'Schlüssel des Bretts',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'Denken Sie sich einen mit mindestens {count} Zeichen aus oder nehmen Sie den, den Sie bekommen haben.',
  'The key needs at least {count} characters':
    'Der Schlüssel muss mindestens {count} Zeichen lang sein',
  'Post a notice': 'Aushang anbringen',
  'Read the notices': 'Aushänge lesen',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'Schickt Nachrichten an eine Adresse von Ihnen, etwa die Ihrer Haussteuerung.',
  Address: 'Adresse',
  'Gets {"text": "…"} by POST.': 'Erhält {"text": "…"} per POST.',
  Token: 'Token',
  'Sent as a bearer token.': 'Wird als Bearer-Token mitgeschickt.',
  'The address must begin with http:// or https://':
    'Die Adresse muss mit http:// oder https:// beginnen',
  'Send a message': 'Nachricht senden',
  'World clock': 'Weltuhr',
  'Tells the date and the time anywhere in the world.':
    'Nennt Datum und Uhrzeit überall auf der Welt.',
  'Tell the time': 'Uhrzeit ansagen',
  'Task not found': 'Aufgabe nicht gefunden',
  'This link is invalid': 'Dieser Link ist ungültig',
  'The steps of this task are not on this service':
    'Die Schritte dieser Aufgabe liegen nicht bei diesem Dienst',
  'Space not found': 'Space nicht gefunden',
  'Project not found': 'Sitzung nicht gefunden',
  'This session was deleted': 'Diese Sitzung wurde gelöscht',
  'The changes are already in the Space': 'Die Änderungen sind bereits im Space',
  'The desktop is not connected': 'Der Desktop ist nicht verbunden',
  'This link leads to another session': 'Dieser Link führt zu einer anderen Sitzung',
  'Nothing has begun yet': 'Es wurde noch nichts begonnen',
  'This link was revoked or has expired': 'Dieser Link wurde widerrufen oder ist abgelaufen',
  'Sign in first': 'Melden Sie sich zuerst an',
  'Standalone (no model)': 'Lokal (kein Modell)',
  'This cloud service has no sign-in for {name}':
    'Dieser Cloud-Dienst bietet keine Anmeldung bei {name}',
  'The service failed to handle this request': 'Der Dienst konnte diese Anfrage nicht bearbeiten',
  'No Chromium browser was found on this computer':
    'Auf diesem Computer wurde kein Chromium-Browser gefunden',
  'The browser did not answer on port {port}': 'Der Browser hat auf Port {port} nicht geantwortet',
  'A browser needs a display, and there is none here':
    'Ein Browser braucht eine grafische Oberfläche, und hier gibt es keine',
  'The browser ended at once': 'Der Browser wurde sofort wieder beendet',
  '(no output)': '(keine Ausgabe)',
  'Exit code: {code}': 'Exit-Code: {code}',
  'none, it was ended by a signal': 'keiner, durch ein Signal beendet',
  'Ended after {count} seconds.': 'Nach {count} Sekunden beendet.',
  'All of the output is in {path}': 'Die ganze Ausgabe steht in {path}',
  '… The rest of the output is not shown.': '… Der Rest der Ausgabe wird nicht angezeigt.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git wurde unterbrochen. Falls es später eine Sperre meldet, löschen Sie {path}',
  'It needs task {id}, which failed.': 'Dafür wird Aufgabe {id} gebraucht, die gescheitert ist.',
  'This name is too long for this computer: {name}':
    'Dieser Name ist für diesen Computer zu lang: {name}',
  'The disk is full. Free some space and try again.':
    'Die Festplatte ist voll. Schaffen Sie Platz, und versuchen Sie es noch einmal.',
  'The disk has too little free space for these changes. Free some and try again.':
    'Für diese Änderungen ist auf der Festplatte zu wenig Platz frei. Schaffen Sie Platz, und versuchen Sie es noch einmal.',
  'The disk is read-only. Allow writing to it, and try again.':
    'Die Festplatte ist schreibgeschützt. Heben Sie den Schreibschutz auf, und versuchen Sie es noch einmal.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix hat keinen Zugriff auf {name}. Prüfen Sie die Zugriffsrechte, und versuchen Sie es noch einmal.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} ist in einem anderen Programm geöffnet. Schließen Sie die Datei dort, und versuchen Sie es noch einmal.',
  'Not found': 'Nicht gefunden',
  '{name} already exists': '{name} gibt es bereits',
  "This can't be done while the installation is {state}":
    'In diesem Zustand der Installation geht das nicht ({state})',
};

/*
 * Holds the Italian wording of the program's messages, keyed by the full English sentence. It is
 * loaded through a dynamic import when `inLanguageOf` settles on Italian for a request, and then
 * stays in the async storage for as long as that request's work runs. `say` looks up the English
 * sentence here first and fills in the placeholders afterwards, so the entries are plain templates
 * with no logic of their own. A key that isn't found here makes `say` show the English key itself,
 * so a gap leads to mixed languages, not to an error.
 */
import type { Translation } from './translation.ts';

/**
 * Keys must match the English passed to `say` character for character, including full stops and
 * quotes. An empty translation would be shown as empty, since `??` falls back only on null or
 * undefined. Names in braces must stay as in the key: `say` replaces an unknown name with nothing.
 * Their order is free, as the entry with {page} and {host} shows. With `count` 12000, "Contiene
 * più di {count} file" becomes "Contiene più di 12.000 file"; a string is inserted unchanged. The
 * braces in {"text": "…"} survive, because the pattern wants only word characters between them.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'Il file non è un archivio ZIP o è incompleto',
  'A skill contains a symbolic link: {path}':
    'Una competenza contiene un collegamento simbolico: {path}',
  'The archive is protected with a password': 'L’archivio è protetto da password',
  'The files take more than {size} MB when unpacked':
    'Una volta estratti, i file occupano più di {size} MB',
  'Not every computer can tell these two names apart: {other} and {name}':
    'Non tutti i computer distinguono questi due nomi: {other} e {name}',
  'There are more than {count} files in it': 'Contiene più di {count} file',
  'There is no such connector': 'Questo connettore non esiste',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} è danneggiato o contiene un errore. Correggilo o eliminalo.',
  'The agent backend that comes with Quelix has no such integration.':
    'Il backend incluso in Quelix non offre questa integrazione.',
  'A skill that comes with Quelix stays':
    'Le competenze incluse in Quelix non si possono eliminare',
  'Skill not found': 'Competenza non trovata',
  'File not found': 'File non trovato',
  'The archive holds no SKILL.md with a name and a description':
    'L’archivio non contiene alcun SKILL.md con nome e descrizione',
  'This is no name of a skill': 'Questo nome non va bene per una competenza',
  'These settings were changed in another window. Look at them again.':
    'Queste impostazioni sono state modificate in un’altra finestra. Ricontrollale.',
  'This has been decided already': 'La decisione è già stata presa',
  'This note no longer exists': 'Questa nota non esiste più',
  'This note was changed in another window. Look at it again.':
    'Questa nota è stata modificata in un’altra finestra. Ricontrollala.',
  'A note needs a text': 'Una nota non può essere vuota',
  'This text is too long for a note': 'Questo testo è troppo lungo per una nota',
  'This memory is full. Archive notes that are no longer needed.':
    'Questa memoria è piena. Archivia le note che non ti servono più.',
  'The Agent Plugin is no longer there': 'L’Agent Plugin non c’è più',
  'For the MCP server {name}': 'Per il server MCP {name}',
  'It is switched off.': 'È disattivato.',
  'It names neither a command nor an address.': 'Non indica né un comando né un indirizzo.',
  "It runs files of the plugin, which a profile can't carry.":
    'Esegue file del plugin che un profilo non può portare con sé.',
  'It needs a secret in its command line or address.':
    'Richiede un segreto nella riga di comando o nell’indirizzo.',
  'Not every computer allows this name for a file: {path}':
    'Non tutti i computer accettano questo nome di file: {path}',
  "This is another plugin. It isn't imported with this one.":
    'È un altro plugin e non viene importato insieme a questo.',
  'This file is no JSON object.': 'Questo file non è un oggetto JSON.',
  'There is no plugin.json.': 'Manca plugin.json.',
  "This is left out. A Space's profile has no place for it.":
    'Questo viene tralasciato: il profilo di uno Spazio non può contenerlo.',
  'It has neither skills nor MCP servers that a Space could use.':
    'Non contiene né competenze né server MCP utilizzabili da uno Spazio.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'Il server MCP {name} esegue un comando sul computer di chi lo usa.',
  'It has no name or no description.': 'Manca il nome o la descrizione.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'L’Agent Plugin è cambiato dopo la revisione. Selezionalo di nuovo.',
  "This Agent Plugin can't be converted": 'Questo Agent Plugin non può essere convertito',
  "The cloud service can't be reached": 'Il servizio cloud non è raggiungibile',
  'The cloud answered with HTTP {status}': 'Il cloud ha risposto con HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'Il profilo di questo Bundle è stato alterato durante il trasferimento. Non è stato installato nulla.',
  '{path} was changed on its way. Nothing was installed.':
    '{path} è stato alterato durante il trasferimento. Non è stato installato nulla.',
  'This bundle is too large': 'Questo Bundle è troppo grande',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} è stato modificato su questo computer. Reinstalla il Bundle.',
  "{name} can't be started, so it can't be approved":
    '{name} non può essere avviato, quindi nemmeno approvato',
  'This value was changed meanwhile. Look at it again.':
    'Questo valore è cambiato nel frattempo. Ricontrollalo.',
  "The value can't be found in this computer's secret store":
    'Il valore non si trova nell’archivio dei segreti di questo computer',
  'Still required: {list}': 'Manca ancora: {list}',
  "The MCP server {name} of this Space can't be started.":
    'Impossibile avviare il server MCP {name} di questo Spazio.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'Il server MCP {name} di questo Spazio è cambiato da quando lo hai approvato.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'Il server MCP {name} di questo Spazio non viene usato: gli manca un segreto.',
  'This installation is not known on this computer':
    'Questa installazione non risulta su questo computer',
  'This installation was changed meanwhile. Look at it again.':
    'Questa installazione è cambiata nel frattempo. Ricontrollala.',
  'Value of {name}': 'Valore di {name}',
  'Secret {name} for {server}': 'Segreto {name} per {server}',
  'Folder {name}': 'Cartella {name}',
  'Connection to {name}': 'Connessione a {name}',
  'Approval of {name}': 'Approvazione di {name}',
  'The Space profile was changed after this review. Review it again.':
    'Il profilo dello Spazio è cambiato dopo questa revisione. Riesaminalo.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} sembra contenere un segreto in {places}. Sostituiscilo con {placeholder}, che può trovarsi in «env» e «headers», e scegli di nuovo il file.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'Questi file restano su questo computer perché sono nascosti o contengono chiavi: {list}',
  'This file is too large for a bundle': 'Questo file è troppo grande per un Bundle',
  '{path} was changed after this review. Review it again.':
    '{path} è cambiato dopo questa revisione. Ripeti la revisione.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'Gli altri non potranno avviare il server MCP {name}, perché sul loro computer potrebbe eseguire altro. Fagli eseguire un file del Bundle o un solo pacchetto di versione esatta, come “npx tool@1.2.3”, senza variabili come PATH o NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} è solo citato. Nessun registro collegato può fornirlo.',
  'This task was interrupted. Resume it to go on.':
    'Questa attività è stata interrotta. Riprendila per continuare.',
  'This session has no open task': 'Questa sessione non ha attività aperte',
  'This question was answered elsewhere.': 'A questa domanda è stato risposto altrove.',
  'The task no longer waits for this answer.': 'L’attività non attende più questa risposta.',
  'This task was not interrupted': 'Questa attività non è stata interrotta',
  'Another task is at work in this session': 'In questa sessione è già in corso un’altra attività',
  'The task no longer waits for this decision.': 'L’attività non attende più questa decisione.',
  'The Space profile was changed meanwhile. Look at it again.':
    'Il profilo dello Spazio è cambiato nel frattempo. Ricontrollalo.',
  'That folder is already used by another Space.':
    'Quella cartella è già usata da un altro Spazio.',
  'The permissions were changed meanwhile. Look at them again.':
    'Le autorizzazioni sono cambiate nel frattempo. Ricontrollale.',
  'This folder cannot be reached.': 'Questa cartella non è raggiungibile.',
  'This file is too large to be shown': 'Questo file è troppo grande per essere mostrato',
  'This Git command is not allowed here': 'Questo comando Git non è consentito qui',
  'This Git command was not confirmed. Preview it first.':
    'Questo comando Git non è stato confermato. Guarda prima l’anteprima.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'L’impostazione Git «{setting}» di questa cartella potrebbe far fare altro al comando',
  'Git ended without a reason': 'Git è terminato senza indicare il motivo',
  'The folder of this Space cannot be reached.':
    'La cartella di questo Spazio non è raggiungibile.',
  'The Git repository of this folder belongs to another user.':
    'Il repository Git di questa cartella appartiene a un altro utente.',
  "Git can't read this folder: {reason}": 'Git non riesce a leggere questa cartella: {reason}',
  'This folder is the inside of a Git repository.':
    'Questa cartella è l’interno di un repository Git.',
  'A merge or another Git operation is not finished here.':
    'Qui c’è un’unione o un’altra operazione Git non ancora conclusa.',
  'No branch is checked out in this folder.': 'In questa cartella non è attivo alcun ramo.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'L’impostazione Git «{setting}» di questa cartella impedisce a Quelix di salvarne i file.',
  'Git is too old. Install a newer version.':
    'Git è troppo vecchio. Installa una versione più recente.',
  'Git is not installed.': 'Git non è installato.',
  'No versions were kept of this task': 'Di questa attività non sono state conservate versioni',
  'The files changed since this list of changes was made':
    'I file sono cambiati da quando è stato creato questo elenco',
  'The versions of this folder are gone': 'Le versioni di questa cartella non ci sono più',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'La storia delle versioni richiede un repository Git in questa cartella. Dai prima il tuo consenso.',
  'No files have changed': 'Nessun file è cambiato',
  'Version history is off for this Space.':
    'La storia delle versioni è disattivata per questo Spazio.',
  'This Space has no folder.': 'Questo Spazio non ha una cartella.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'I file o le versioni di questo Spazio sono cambiati nel frattempo. Ricontrollali.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'Non è stato usato alcun modello: è stato fatto solo ciò che il tuo messaggio dice alla lettera. Per tutto il resto scegli un modello in Impostazioni > Modelli.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'Qui non c’è un browser in grado di aprire una pagina. L’app desktop ne include uno per i suoi agenti.',
  'The model': 'Il modello',
  '{model} has no room left for its answer.': '{model} non ha più spazio per la risposta.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} può tenere a mente solo poche pagine alla volta ({count} token), quindi le attività lunghe possono fallire.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Imposta «Context length» su {count} o più nelle impostazioni di Ollama, oppure avvialo con OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'Caricalo in LM Studio con una «Context Length» di {count} o più.',
  'Start its server with a context of {count} tokens or more.':
    'Avvia il suo server con un contesto di {count} token o più.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'Il connettore {name} ha più strumenti di quanti ne possa accogliere il modello. Gli agenti ne ricevono {count}. Mancano: {names}',
  '(The model had no room to finish this answer.)':
    '(Il modello non aveva più spazio per finire questa risposta.)',
  '(The tool call in this answer was not carried out.)':
    '(La chiamata a uno strumento contenuta in questa risposta non è stata eseguita.)',
  '(The last change to {file} failed.)': '(L’ultima modifica a {file} non è riuscita.)',
  '(The last change to a file failed.)': '(L’ultima modifica a un file non è riuscita.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(Il servizio ha trattenuto il resto di questa risposta per via delle sue regole sui contenuti.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'L’indirizzo di {model} porta a una pagina web, non a un servizio per programmi.',
  'Complete it in Settings > Models.': 'Completalo in Impostazioni > Modelli.',
  '{model} broke off its answer.': '{model} ha interrotto la risposta.',
  '{model} broke off its answer: {reason}': '{model} ha interrotto la risposta: {reason}',
  "{model} can't be reached at {host}.": '{model} non è raggiungibile su {host}.',
  "{model} can't be reached at {host} ({reason}).":
    '{model} non è raggiungibile su {host} ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    'È in esecuzione? Il suo indirizzo è in Impostazioni > Modelli.',
  'The service of {model} refused the key ({reason}).':
    'Il servizio di {model} ha rifiutato la chiave ({reason}).',
  'Check it in Settings > Models.': 'Controllala in Impostazioni > Modelli.',
  "The service doesn't know {model} ({reason}).": 'Il servizio non conosce {model} ({reason}).',
  'Check its name and address in Settings > Models.':
    'Controllane il nome e l’indirizzo in Impostazioni > Modelli.',
  'The service of {model} takes no more requests now ({reason}).':
    'Il servizio di {model} al momento non accetta altre richieste ({reason}).',
  '{model} failed: {reason}': '{model} non è riuscito: {reason}',
  'You are not signed in with your subscription any more.':
    'Non hai più effettuato l’accesso con il tuo abbonamento.',
  'Sign in again in Settings > Models.': 'Accedi di nuovo in Impostazioni > Modelli.',
  '"{address}" is not the address of a service.': '«{address}» non è l’indirizzo di un servizio.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} risponde ma non usa strumenti. Gli agenti non possono farne a meno: scegli un altro modello.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} non ha risposto entro {count} secondi. Se gira sul tuo computer, forse è ancora in caricamento: riprova tra un po’.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} non ha risposto entro {count} minuti. Forse è troppo grande per il computer su cui gira.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'Qui gli agenti non possono usare il tuo abbonamento. Scegli un altro modello in Impostazioni > Modelli.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'Per questo serve un modello e non ne è collegato nessuno. Scegline uno in Impostazioni > Modelli e invia di nuovo il messaggio. Senza un modello Quelix fa solo ciò che un messaggio dice alla lettera e in inglese: «Run `ls`» oppure «Open https://example.com».',
  'The remote agent was not done within {count} seconds.':
    'L’agente remoto non ha finito entro {count} secondi.',
  'The remote agent failed: {reason}': 'L’agente remoto non è riuscito: {reason}',
  '{host} does not answer.': '{host} non risponde.',
  '{host} is no service of remote agents.': '{host} non è un servizio di agenti remoti.',
  "{host} can't be reached.": '{host} non è raggiungibile.',
  '{host} refused the request: {reason}': '{host} ha rifiutato la richiesta: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    'Al posto di {host} ha risposto «{page}». L’indirizzo potrebbe essere errato o bloccato da un proxy.',
  "{host} can't be reached ({reason}).": '{host} non è raggiungibile ({reason}).',
  'the proxy refuses the user name or password': 'il proxy rifiuta il nome utente o la password',
  'Check the key in Settings > Connectors.': 'Controlla la chiave in Impostazioni > Connettori.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'Senza chiave, Querit consente solo qualche decina di ricerche al giorno. Puoi inserirne una in Impostazioni > Connettori.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'La ricerca di Google è chiusa ai nuovi clienti e, dal 1º gennaio 2027, a tutti. Scegli un altro servizio in Impostazioni > Connettori.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'Controlla l’app in Impostazioni > Connettori. Se è stata creata su {address}, avvia Quelix con QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} richiede l’accesso. Aggiungi invece un connettore locale con questo comando: {command}',
  'Start an MCP server': 'Avviare un server MCP',
  'Start {name} of this Space?': 'Avviare {name} di questo Spazio?',
  'Run a command': 'Eseguire un comando',
  'Run this command?': 'Eseguire questo comando?',
  "The connector {name} doesn't work: {reason}": 'Il connettore {name} non funziona: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'Connettori ancora in fase di avvio: {names}. Gli agenti riceveranno i loro strumenti appena saranno pronti.',
  'Waiting for connectors that are still starting.':
    'In attesa dei connettori ancora in fase di avvio.',
  'The connector {name} has not started yet.': 'Il connettore {name} non si è ancora avviato.',
  'There is no value for {names}.': 'Non c’è alcun valore per {names}.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} ha rifiutato la chiave. Cambia il valore di {names} e riavvia Quelix.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} ha rifiutato la chiave. Elimina il connettore e aggiungilo di nuovo con la nuova chiave.',
  'Its file with variables cannot be read: {path}':
    'Impossibile leggere il suo file di variabili: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'Puoi scrivere la nota in Impostazioni > Memoria o attivare lì Memoria automatica.',
  "{name} isn't installed.": '{name} non è installato.',
  '{name} ended before it was ready.': '{name} si è chiuso prima di essere pronto.',
  'Use {name}': 'Usare {name}',
  'Use {name}: {action}?': 'Usare {name}: {action}?',
  'Read outside the folder': 'Leggere fuori dalla cartella',
  'Read {path}?': 'Leggere {path}?',
  'Line {number}:': 'Riga {number}:',
  'Create a file': 'Creare un file',
  'Change a file': 'Modificare un file',
  'Create {path}?': 'Creare {path}?',
  'Change {path}?': 'Modificare {path}?',
  '… and {count} more lines': '… e altre {count} righe',
  'Send a Lark message': 'Inviare un messaggio Lark',
  'Send this to the Lark chat {name}?': 'Inviare questo alla chat Lark {name}?',
  'Keep this note for all your future tasks?':
    'Conservare questa nota per tutte le tue attività future?',
  'Keep this note for future tasks in this Space?':
    'Conservare questa nota per le attività future in questo Spazio?',
  'Keep this note for this session?': 'Conservare questa nota per questa sessione?',
  'It may run what agents have written: {files}':
    'Il comando potrebbe eseguire file scritti dagli agenti: {files}',
  'It may run what agents have written: {files} and {count} more':
    'Il comando potrebbe eseguire file scritti dagli agenti: {files} (altri: {count})',
  'The model thinks: "{reason}"': 'Parere del modello: «{reason}»',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} non sa valutare i passaggi in modo affidabile, quindi Quelix chiede a te.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} è troppo lento per valutare i passaggi, quindi Quelix chiede a te.',
  'A yes for the task covers only this command.':
    'Un sì per l’attività vale solo per questo comando.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '«Consentire per questa attività» consente di nuovo esattamente questo comando, anche se cambiano i file che usa.',
  'A yes for the task covers only this file.': 'Un sì per l’attività vale solo per questo file.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'Altri programmi possono eseguire automaticamente questo file o seguire ciò che contiene. Un sì per l’attività vale solo per questo file.',
  'Let the page on {place} load something from {sites}?':
    'Consentire alla pagina su {place} di caricare contenuti da {sites}?',
  'A yes for the task covers the whole program of the connector {name}.':
    'Un sì per l’attività vale per l’intero programma del connettore {name}.',
  'A yes for the task covers all files that it creates.':
    'Un sì per l’attività vale per tutti i file che crea.',
  'A yes for the task covers everything in this folder.':
    'Un sì per l’attività vale per tutto il contenuto di questa cartella.',
  'A yes for the task covers every call of this tool.':
    'Un sì per l’attività vale per ogni chiamata di questo strumento.',
  'A yes for the task covers all tools of this connector that only read.':
    'Un sì per l’attività vale per tutti gli strumenti di questo connettore che leggono soltanto.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'Un sì per l’attività vale per tutti i campi di «{around}» in {place}.',
  'A yes for the task covers whatever is entered there.':
    'Un sì per l’attività vale per tutto ciò che vi viene inserito.',
  'A yes for the task covers every "{name}" on {place}.':
    'Un sì per l’attività vale per ogni «{name}» in {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'Un sì per l’attività vale per scegliere, ordinare e cercare in {place}.',
  'A yes for the task covers every message to this chat.':
    'Un sì per l’attività vale per ogni messaggio a questa chat.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '«Consenti sempre» vale anche per le prossime attività in questo Spazio, finché non scegli un’altra modalità di approvazione.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '«Consenti sempre» vale anche per le prossime attività in questo Spazio, finché non scegli un’altra modalità di approvazione o non cambia un file del comando, package.json o simili. Le modifiche ad altri file non contano.',
  'Use a web page': 'Usare una pagina web',
  'Click "{name}" on {place}?': 'Fare clic su «{name}» in {place}?',
  'Click "{name}" at "{around}" on {place}?':
    'Fare clic su «{name}» accanto a «{around}» in {place}?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    'Fare clic sul pulsante {number} di {count} accanto a «{around}»{icon} in {place}?',
  'Choose "{choice}" at "{name}" on {place}?': 'Scegliere «{choice}» in «{name}» su {place}?',
  'Open an address on {place} that may change something there?':
    'Aprire un indirizzo di {place} che può modificare qualcosa?',
  'Fill in "{name}" on {place}?': 'Compilare «{name}» in {place}?',
  'Fill in and send "{name}" on {place}?': 'Compilare «{name}» in {place} e inviarlo?',
  'Type what you said for {site} into "{name}" on {place}?':
    'Scrivere in «{name}» su {place} ciò che hai indicato per {site}?',
  'Open an address on {place} that contains what you said for {site}?':
    'Aprire un indirizzo di {place} che contiene ciò che hai indicato per {site}?',
  'Pass what you said for {site} on to {name}?':
    'Comunicare a {name} ciò che hai indicato per {site}?',
  'Open {place}?': 'Aprire {place}?',
  'Open pages on {place} and fill in fields there?':
    'Aprire pagine di {place} e compilarne i campi?',
  'Answer this question of {place} with OK?': 'Rispondere «OK» a questa domanda di {place}?',
  'Ask the remote agent': 'Rivolgersi all’agente remoto',
  'Send this task to {name}?': 'Inviare questa attività a {name}?',
  '{model} gives no answer.': '{model} non dà alcuna risposta.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'Un modello più grande, o uno fatto per usare strumenti, potrebbe riuscirci meglio: sceglilo in Impostazioni > Modelli.',
  'Ask for less at once, or try another model.':
    'Chiedi meno cose alla volta o prova un altro modello.',
  'Long task': 'Attività lunga',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'L’agente ha eseguito {count} passaggi e non ha ancora finito. Deve continuare?',
  "{model} calls its tools in a way that can't be read.":
    '{model} richiama i suoi strumenti in un modo illeggibile.',
  'The service of {model} withholds the answer because of its content rules.':
    'Il servizio di {model} trattiene la risposta per via delle sue regole sui contenuti.',
  '{model} uses its tools wrongly ({reason}).':
    '{model} usa i suoi strumenti in modo errato ({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model} ripete gli stessi passaggi senza fare progressi.',
  '{reason} Trying again.': '{reason} Nuovo tentativo.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} Gli agenti proseguono senza lo strumento {name}.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} è impegnato con altre risposte. L’agente attende il suo turno.',
  'All browsers are in use. The agent waits until another task ends.':
    'Tutti i browser sono in uso. L’agente attende che un’altra attività finisca.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} L’agente attende e poi riprende da solo.',
  'The e-mail address is not valid': 'L’indirizzo email non è valido',
  'Password must be at least 8 characters': 'La password deve contenere almeno 8 caratteri',
  'The invitation code is invalid': 'Il codice di invito non è valido',
  'An account with this e-mail address already exists':
    'Esiste già un account con questo indirizzo email',
  'The e-mail address or the password is wrong': 'L’email o la password non è corretta',
  'Mentions of the app': 'Menzioni dell’app',
  Messages: 'Messaggi',
  Reactions: 'Reazioni',
  Files: 'File',
  'This time has passed. Choose a later one.':
    'Questo orario è già passato. Scegline uno successivo.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'Questo servizio cloud funziona solo sul tuo computer e non è collegato a Slack.',
  'The schedule is not valid: {reason}': 'La pianificazione non è valida: {reason}',
  'The header pattern is not valid: {pattern}':
    'Il modello di intestazione non è valido: {pattern}',
  'There is no bundle of this name': 'Non esiste un Bundle con questo nome',
  '"{name}" can\'t be the name of a bundle': '«{name}» non può essere il nome di un Bundle',
  'Another Space has published a bundle of this name':
    'Un altro Spazio ha già pubblicato un Bundle con questo nome',
  'There is no such bundle': 'Questo Bundle non esiste',
  'There is no such version': 'Questa versione non esiste',
  'This profile belongs to another bundle': 'Questo profilo appartiene a un altro Bundle',
  'A published version never changes': 'Una versione pubblicata non cambia più',
  "The profile doesn't name {path}": 'Il profilo non menziona {path}',
  '{path} was changed meanwhile. Publish again.':
    '{path} è cambiato nel frattempo. Pubblica di nuovo.',
  'The bundle has become too large': 'Il Bundle è diventato troppo grande',
  'This is not what was reviewed. Review the bundle again.':
    'Non è ciò che è stato esaminato. Riesamina il Bundle.',
  'The file {path} is missing': 'Manca il file {path}',
  'There is no published version with this handle, or it is private':
    'Non c’è una versione pubblicata con questo handle, oppure è privata',
  'This bundle was changed meanwhile. Review it again.':
    'Questo Bundle è cambiato nel frattempo. Riesaminalo.',
  'The profile was changed meanwhile. Review it again.':
    'Il profilo è cambiato nel frattempo. Riesaminalo.',
  'This request has expired': 'Questa richiesta è scaduta',
  'Start again in Quelix.': 'Ricomincia da Quelix.',
  'May Quelix use your {name}?': 'Consentire a Quelix di usare «{name}»?',
  'Your agents could then use it for {user}: {rights}.':
    'I tuoi agenti potranno usarlo per conto di {user}: {rights}.',
  Allow: 'Consenti',
  Refuse: 'Rifiuta',
  Connected: 'Connesso',
  'You can close this page and go back to Quelix.':
    'Puoi chiudere questa pagina e tornare a Quelix.',
  'Not connected': 'Non connesso',
  'Quelix may not use it. You can close this page.':
    'Quelix non potrà usarlo. Puoi chiudere questa pagina.',
  "{name} can't be connected in this way": '{name} non può essere connesso in questo modo',
  'This service has no sign-in': 'Questo servizio non prevede un accesso',
  Connectors: 'Connettori',
  Notebook: 'Taccuino',
  'Notes that your agents keep for you from one task to the next.':
    'Note che i tuoi agenti conservano per te da un’attività all’altra.',
  'Add a note': 'Aggiungi una nota',
  'Read the notes': 'Leggi le note',
  'Remove a note': 'Rimuovi una nota',
  'Notice board': 'Bacheca',
  'Notices for everybody on this computer who knows the key of the board.':
    'Avvisi per chiunque, su questo computer, conosca la chiave della bacheca.',
  'Key of the board': 'Chiave della bacheca',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'Inventane una di almeno {count} caratteri oppure usa quella che ti è stata data.',
  'The key needs at least {count} characters': 'La chiave deve contenere almeno {count} caratteri',
  'Post a notice': 'Affiggi un avviso',
  'Read the notices': 'Leggi gli avvisi',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'Invia messaggi a un tuo indirizzo, ad esempio quello della domotica.',
  Address: 'Indirizzo',
  'Gets {"text": "…"} by POST.': 'Riceve {"text": "…"} tramite POST.',
  Token: 'Token',
  'Sent as a bearer token.': 'Inviato come bearer token.',
  'The address must begin with http:// or https://':
    'L’indirizzo deve iniziare con http:// o https://',
  'Send a message': 'Invia un messaggio',
  'World clock': 'Orologio mondiale',
  'Tells the date and the time anywhere in the world.':
    'Indica la data e l’ora in ogni parte del mondo.',
  'Tell the time': 'Di’ che ore sono',
  'Task not found': 'Attività non trovata',
  'This link is invalid': 'Questo link non è valido',
  'The steps of this task are not on this service':
    'I passaggi di questa attività non si trovano su questo servizio',
  'Space not found': 'Spazio non trovato',
  'Project not found': 'Sessione non trovata',
  'This session was deleted': 'Questa sessione è stata eliminata',
  'The changes are already in the Space': 'Le modifiche sono già nello Spazio',
  'The desktop is not connected': 'Il desktop non è connesso',
  'This link leads to another session': 'Questo link porta a un’altra sessione',
  'Nothing has begun yet': 'Non è ancora iniziato nulla',
  'This link was revoked or has expired': 'Questo link è stato revocato o è scaduto',
  'Sign in first': 'Prima accedi',
  'Standalone (no model)': 'Senza modello',
  'This cloud service has no sign-in for {name}':
    'Questo servizio cloud non prevede l’accesso a {name}',
  'The service failed to handle this request':
    'Il servizio non è riuscito a gestire questa richiesta',
  'No Chromium browser was found on this computer':
    'Su questo computer non è stato trovato alcun browser Chromium',
  'The browser did not answer on port {port}': 'Il browser non ha risposto sulla porta {port}',
  'A browser needs a display, and there is none here':
    'Un browser richiede un ambiente grafico, e qui non c’è',
  'The browser ended at once': 'Il browser si è chiuso subito',
  '(no output)': '(nessun output)',
  'Exit code: {code}': 'Codice di uscita: {code}',
  'none, it was ended by a signal': 'nessuno, terminato da un segnale',
  'Ended after {count} seconds.': 'Terminato dopo {count} secondi.',
  'All of the output is in {path}': 'L’output completo è in {path}',
  '… The rest of the output is not shown.': '… Il resto dell’output non viene mostrato.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git è stato interrotto. Se in seguito segnala un blocco, elimina {path}',
  'It needs task {id}, which failed.': 'Ha bisogno dell’attività {id}, che non è riuscita.',
  'This name is too long for this computer: {name}':
    'Questo nome è troppo lungo per questo computer: {name}',
  'The disk is full. Free some space and try again.': 'Il disco è pieno. Libera spazio e riprova.',
  'The disk has too little free space for these changes. Free some and try again.':
    'Lo spazio libero sul disco non basta per queste modifiche. Libera spazio e riprova.',
  'The disk is read-only. Allow writing to it, and try again.':
    'Il disco è di sola lettura. Consenti la scrittura e riprova.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix non ha accesso a {name}. Controlla i permessi e riprova.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} è aperto in un altro programma. Chiudilo lì e riprova.',
  'Not found': 'Non trovato',
  '{name} already exists': '{name} esiste già',
  "This can't be done while the installation is {state}":
    'Non è possibile nello stato attuale dell’installazione ({state})',
};

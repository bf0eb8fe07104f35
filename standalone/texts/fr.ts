/*
 * Supplies the French wording for messages that are identified by their English text. It is pure
 * data: one constant object whose keys are the English sentences and whose values are what a
 * French reader sees, so a lookup needs the English string exactly, down to punctuation and
 * quotes. Names in braces, such as {path} or {count}, stand on both sides as slots for values
 * known only when the message is shown. The import is type-only and vanishes when compiled, so the
 * type checks the table without adding a dependency at run time.
 */
import type { Translation } from './translation.ts';

/**
 * Keep slot names in braces untranslated; their order may change: "Type what you said for {site}
 * into "{name}" on {place}?" becomes name, place, site. {icon} touches the closing quote, so any
 * space must come with its value. The braces in {"text": "…"} are literal JSON. Some entries are
 * fragments or follow-up sentences whose grammar leans on a neighbour: "Complétez-la" agrees with
 * "adresse", "Elle contient" with "archive", so changing a noun there means changing these too.
 * "Run `ls`" stays English because the message itself says such requests must be in English.
 * Typographic apostrophes (’) need no escaping inside single quotes.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'Le fichier n’est pas une archive ZIP, ou il est incomplet',
  'A skill contains a symbolic link: {path}': 'Une compétence contient un lien symbolique : {path}',
  'The archive is protected with a password': 'L’archive est protégée par un mot de passe',
  'The files take more than {size} MB when unpacked':
    'Une fois extraits, les fichiers occupent plus de {size} Mo',
  'Not every computer can tell these two names apart: {other} and {name}':
    'Certains ordinateurs ne distinguent pas ces deux noms : {other} et {name}',
  'There are more than {count} files in it': 'Elle contient plus de {count} fichiers',
  'There is no such connector': 'Ce connecteur n’existe pas',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} est endommagé ou contient une erreur. Corrigez-le ou supprimez-le.',
  'The agent backend that comes with Quelix has no such integration.':
    'Le backend fourni avec Quelix ne propose pas cette intégration.',
  'A skill that comes with Quelix stays':
    'Les compétences fournies avec Quelix ne peuvent pas être supprimées',
  'Skill not found': 'Compétence introuvable',
  'File not found': 'Fichier introuvable',
  'The archive holds no SKILL.md with a name and a description':
    'L’archive ne contient aucun SKILL.md avec un nom et une description',
  'This is no name of a skill': 'Ce nom ne convient pas à une compétence',
  'These settings were changed in another window. Look at them again.':
    'Ces paramètres ont été modifiés dans une autre fenêtre. Vérifiez-les à nouveau.',
  'This has been decided already': 'La décision a déjà été prise',
  'This note no longer exists': 'Cette note n’existe plus',
  'This note was changed in another window. Look at it again.':
    'Cette note a été modifiée dans une autre fenêtre. Vérifiez-la à nouveau.',
  'A note needs a text': 'Une note ne peut pas être vide',
  'This text is too long for a note': 'Ce texte est trop long pour une note',
  'This memory is full. Archive notes that are no longer needed.':
    'Cette mémoire est pleine. Archivez les notes dont vous n’avez plus besoin.',
  'The Agent Plugin is no longer there': 'L’Agent Plugin n’est plus là',
  'For the MCP server {name}': 'Pour le serveur MCP {name}',
  'It is switched off.': 'Il est désactivé.',
  'It names neither a command nor an address.': 'Il n’indique ni commande ni adresse.',
  "It runs files of the plugin, which a profile can't carry.":
    'Il exécute des fichiers du plugin qu’un profil ne peut pas emporter.',
  'It needs a secret in its command line or address.':
    'Il lui faut un secret dans sa ligne de commande ou son adresse.',
  'Not every computer allows this name for a file: {path}':
    'Certains ordinateurs n’acceptent pas ce nom de fichier : {path}',
  "This is another plugin. It isn't imported with this one.":
    'C’est un autre plugin. Il n’est pas importé avec celui-ci.',
  'This file is no JSON object.': 'Ce fichier n’est pas un objet JSON.',
  'There is no plugin.json.': 'Il n’y a pas de plugin.json.',
  "This is left out. A Space's profile has no place for it.":
    'Ceci est laissé de côté : le profil d’un Espace ne peut pas le contenir.',
  'It has neither skills nor MCP servers that a Space could use.':
    'Il ne contient ni compétence ni serveur MCP utilisable par un Espace.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'Le serveur MCP {name} exécute une commande sur l’ordinateur de chaque personne qui l’utilise.',
  'It has no name or no description.': 'Son nom ou sa description manque.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'L’Agent Plugin a changé depuis son examen. Sélectionnez-le à nouveau.',
  "This Agent Plugin can't be converted": 'Cet Agent Plugin ne peut pas être converti',
  "The cloud service can't be reached": 'Le service cloud est injoignable',
  'The cloud answered with HTTP {status}': 'Le cloud a répondu avec HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'Le profil de ce Bundle a été altéré en chemin. Rien n’a été installé.',
  '{path} was changed on its way. Nothing was installed.':
    '{path} a été altéré en chemin. Rien n’a été installé.',
  'This bundle is too large': 'Ce Bundle est trop volumineux',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} a été modifié sur cet ordinateur. Réinstallez le Bundle.',
  "{name} can't be started, so it can't be approved":
    '{name} ne peut pas être démarré, donc pas non plus approuvé',
  'This value was changed meanwhile. Look at it again.':
    'Cette valeur a été modifiée entre-temps. Vérifiez-la à nouveau.',
  "The value can't be found in this computer's secret store":
    'La valeur est introuvable dans le coffre à secrets de cet ordinateur',
  'Still required: {list}': 'Il manque encore : {list}',
  "The MCP server {name} of this Space can't be started.":
    'Impossible de démarrer le serveur MCP {name} de cet Espace.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'Le serveur MCP {name} de cet Espace a été modifié depuis que vous l’avez approuvé.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'Le serveur MCP {name} de cet Espace n’est pas utilisé : il lui manque un secret.',
  'This installation is not known on this computer':
    'Cette installation est inconnue sur cet ordinateur',
  'This installation was changed meanwhile. Look at it again.':
    'Cette installation a été modifiée entre-temps. Vérifiez-la à nouveau.',
  'Value of {name}': 'Valeur de {name}',
  'Secret {name} for {server}': 'Secret {name} pour {server}',
  'Folder {name}': 'Dossier {name}',
  'Connection to {name}': 'Connexion à {name}',
  'Approval of {name}': 'Approbation de {name}',
  'The Space profile was changed after this review. Review it again.':
    'Le profil de l’Espace a été modifié après cet examen. Examinez-le à nouveau.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} semble contenir un secret dans {places}. Remplacez-le par {placeholder}, qui peut figurer dans « env » et « headers », puis choisissez à nouveau le fichier.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'Ces fichiers restent sur cet ordinateur, car ils sont cachés ou contiennent des clés : {list}',
  'This file is too large for a bundle': 'Ce fichier est trop volumineux pour un Bundle',
  '{path} was changed after this review. Review it again.':
    '{path} a été modifié après cet examen. Recommencez l’examen.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'Les autres ne pourront pas démarrer le serveur MCP {name}, car il pourrait exécuter autre chose chez eux. Faites-lui exécuter un fichier du Bundle ou un seul paquet d’une version exacte, comme « npx tool@1.2.3 », sans variables telles que PATH ou NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} est seulement cité. Aucun registre connecté ne peut le fournir.',
  'This task was interrupted. Resume it to go on.':
    'Cette tâche a été interrompue. Reprenez-la pour continuer.',
  'This session has no open task': 'Cette session n’a aucune tâche en cours',
  'This question was answered elsewhere.': 'Cette question a reçu une réponse ailleurs.',
  'The task no longer waits for this answer.': 'La tâche n’attend plus cette réponse.',
  'This task was not interrupted': 'Cette tâche n’a pas été interrompue',
  'Another task is at work in this session': 'Une autre tâche est déjà en cours dans cette session',
  'The task no longer waits for this decision.': 'La tâche n’attend plus cette décision.',
  'The Space profile was changed meanwhile. Look at it again.':
    'Le profil de l’Espace a été modifié entre-temps. Vérifiez-le à nouveau.',
  'That folder is already used by another Space.':
    'Ce dossier est déjà utilisé par un autre Espace.',
  'The permissions were changed meanwhile. Look at them again.':
    'Les autorisations ont été modifiées entre-temps. Vérifiez-les à nouveau.',
  'This folder cannot be reached.': 'Ce dossier est inaccessible.',
  'This file is too large to be shown': 'Ce fichier est trop volumineux pour être affiché',
  'This Git command is not allowed here': 'Cette commande Git n’est pas autorisée ici',
  'This Git command was not confirmed. Preview it first.':
    'Cette commande Git n’a pas été confirmée. Affichez d’abord son aperçu.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'Le paramètre Git « {setting} » de ce dossier pourrait détourner la commande de son but',
  'Git ended without a reason': 'Git s’est arrêté sans donner de raison',
  'The folder of this Space cannot be reached.': 'Le dossier de cet Espace est inaccessible.',
  'The Git repository of this folder belongs to another user.':
    'Le dépôt Git de ce dossier appartient à un autre utilisateur.',
  "Git can't read this folder: {reason}": 'Git ne peut pas lire ce dossier : {reason}',
  'This folder is the inside of a Git repository.': 'Ce dossier est l’intérieur d’un dépôt Git.',
  'A merge or another Git operation is not finished here.':
    'Une fusion ou une autre opération Git n’est pas terminée ici.',
  'No branch is checked out in this folder.': 'Aucune branche n’est extraite dans ce dossier.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'Le paramètre Git « {setting} » de ce dossier empêche Quelix d’enregistrer ses fichiers.',
  'Git is too old. Install a newer version.':
    'Git est trop ancien. Installez une version plus récente.',
  'Git is not installed.': 'Git n’est pas installé.',
  'No versions were kept of this task': 'Aucune version de cette tâche n’a été conservée',
  'The files changed since this list of changes was made':
    'Les fichiers ont changé depuis l’établissement de cette liste',
  'The versions of this folder are gone': 'Les versions de ce dossier ont disparu',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'L’historique des versions a besoin d’un dépôt Git dans ce dossier. Donnez d’abord votre accord.',
  'No files have changed': 'Aucun fichier n’a changé',
  'Version history is off for this Space.':
    'L’historique des versions est désactivé pour cet Espace.',
  'This Space has no folder.': 'Cet Espace n’a pas de dossier.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'Les fichiers ou les versions de cet Espace ont changé entre-temps. Vérifiez-les à nouveau.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'Aucun modèle n’a été utilisé : seul ce que votre message dit mot pour mot a été fait. Pour tout le reste, choisissez un modèle dans Réglages > Modèles.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'Il n’y a ici aucun navigateur capable d’ouvrir une page. L’application de bureau en fournit un à ses agents.',
  'The model': 'Le modèle',
  '{model} has no room left for its answer.': '{model} n’a plus de place pour sa réponse.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} ne peut retenir que quelques pages à la fois ({count} jetons) : les tâches longues risquent d’échouer.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Réglez « Context length » sur {count} ou plus dans les paramètres d’Ollama, ou lancez-le avec OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'Chargez-le dans LM Studio avec un « Context Length » de {count} ou plus.',
  'Start its server with a context of {count} tokens or more.':
    'Démarrez son serveur avec un contexte de {count} jetons ou plus.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'Le connecteur {name} a plus d’outils que le modèle ne peut en accueillir. Les agents en reçoivent {count}. Il manque : {names}',
  '(The model had no room to finish this answer.)':
    '(Le modèle n’avait plus la place de terminer cette réponse.)',
  '(The tool call in this answer was not carried out.)':
    '(L’appel d’outil qui figure dans cette réponse n’a pas été exécuté.)',
  '(The last change to {file} failed.)': '(La dernière modification de {file} a échoué.)',
  '(The last change to a file failed.)': '(La dernière modification d’un fichier a échoué.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(Le service a retenu la suite de cette réponse en raison de ses règles de contenu.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'L’adresse de {model} mène à une page Web, pas à un service destiné aux programmes.',
  'Complete it in Settings > Models.': 'Complétez-la dans Réglages > Modèles.',
  '{model} broke off its answer.': '{model} a interrompu sa réponse.',
  '{model} broke off its answer: {reason}': '{model} a interrompu sa réponse : {reason}',
  "{model} can't be reached at {host}.": '{model} est injoignable sur {host}.',
  "{model} can't be reached at {host} ({reason}).":
    '{model} est injoignable sur {host} ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    'Est-il démarré ? Son adresse se trouve dans Réglages > Modèles.',
  'The service of {model} refused the key ({reason}).':
    'Le service de {model} a refusé la clé ({reason}).',
  'Check it in Settings > Models.': 'Vérifiez-la dans Réglages > Modèles.',
  "The service doesn't know {model} ({reason}).": 'Le service ne connaît pas {model} ({reason}).',
  'Check its name and address in Settings > Models.':
    'Vérifiez son nom et son adresse dans Réglages > Modèles.',
  'The service of {model} takes no more requests now ({reason}).':
    'Le service de {model} n’accepte plus de requêtes pour le moment ({reason}).',
  '{model} failed: {reason}': '{model} a échoué : {reason}',
  'You are not signed in with your subscription any more.':
    'Vous n’êtes plus connecté avec votre abonnement.',
  'Sign in again in Settings > Models.': 'Reconnectez-vous dans Réglages > Modèles.',
  '"{address}" is not the address of a service.': '« {address} » n’est pas l’adresse d’un service.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} répond, mais n’appelle aucun outil. Les agents ne peuvent pas s’en passer : choisissez un autre modèle.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} n’a pas répondu en {count} secondes. S’il tourne sur votre ordinateur, il est peut-être encore en cours de chargement : réessayez dans un moment.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} n’a pas répondu en {count} minutes. Il est peut-être trop gros pour l’ordinateur sur lequel il tourne.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'Les agents ne peuvent pas utiliser votre abonnement ici. Choisissez un autre modèle dans Réglages > Modèles.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'Il faut un modèle pour cela, et aucun n’est connecté. Choisissez-en un dans Réglages > Modèles, puis renvoyez votre message. Sans modèle, Quelix ne fait que ce qu’un message dit mot pour mot et en anglais : « Run `ls` » ou « Open https://example.com ».',
  'The remote agent was not done within {count} seconds.':
    'L’agent distant n’avait pas terminé au bout de {count} secondes.',
  'The remote agent failed: {reason}': 'L’agent distant a échoué : {reason}',
  '{host} does not answer.': '{host} ne répond pas.',
  '{host} is no service of remote agents.': '{host} n’est pas un service d’agents distants.',
  "{host} can't be reached.": '{host} est injoignable.',
  '{host} refused the request: {reason}': '{host} a refusé la requête : {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '« {page} » a répondu à la place de {host}. L’adresse est peut-être incorrecte, ou bloquée par un proxy.',
  "{host} can't be reached ({reason}).": '{host} est injoignable ({reason}).',
  'the proxy refuses the user name or password':
    'le proxy refuse le nom d’utilisateur ou le mot de passe',
  'Check the key in Settings > Connectors.': 'Vérifiez la clé dans Réglages > Connecteurs.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'Sans clé, Querit n’autorise que quelques dizaines de recherches par jour. Vous pouvez en saisir une dans Réglages > Connecteurs.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'La recherche de Google est fermée aux nouveaux clients, et à tous à partir du 1er janvier 2027. Choisissez un autre service dans Réglages > Connecteurs.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'Vérifiez l’application dans Réglages > Connecteurs. Si elle a été créée sur {address}, démarrez Quelix avec QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} demande que vous vous connectiez. Ajoutez plutôt un connecteur local avec cette commande : {command}',
  'Start an MCP server': 'Démarrer un serveur MCP',
  'Start {name} of this Space?': 'Démarrer {name} de cet Espace ?',
  'Run a command': 'Exécuter une commande',
  'Run this command?': 'Exécuter cette commande ?',
  "The connector {name} doesn't work: {reason}":
    'Le connecteur {name} ne fonctionne pas : {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'Connecteurs encore en cours de démarrage : {names}. Les agents recevront leurs outils dès qu’ils seront prêts.',
  'Waiting for connectors that are still starting.':
    'En attente des connecteurs encore en cours de démarrage.',
  'The connector {name} has not started yet.': 'Le connecteur {name} n’a pas encore démarré.',
  'There is no value for {names}.': 'Il n’y a pas de valeur pour {names}.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} a refusé la clé. Modifiez la valeur de {names}, puis redémarrez Quelix.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} a refusé la clé. Supprimez le connecteur, puis ajoutez-le de nouveau avec la nouvelle clé.',
  'Its file with variables cannot be read: {path}':
    'Son fichier de variables est illisible : {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'Vous pouvez écrire la note dans Réglages > Mémoire, ou y activer Mémoire automatique.',
  "{name} isn't installed.": '{name} n’est pas installé.',
  '{name} ended before it was ready.': '{name} s’est arrêté avant d’être prêt.',
  'Use {name}': 'Utiliser {name}',
  'Use {name}: {action}?': 'Utiliser {name} : {action} ?',
  'Read outside the folder': 'Lire hors du dossier',
  'Read {path}?': 'Lire {path} ?',
  'Line {number}:': 'Ligne {number} :',
  'Create a file': 'Créer un fichier',
  'Change a file': 'Modifier un fichier',
  'Create {path}?': 'Créer {path} ?',
  'Change {path}?': 'Modifier {path} ?',
  '… and {count} more lines': '… et {count} autres lignes',
  'Send a Lark message': 'Envoyer un message Lark',
  'Send this to the Lark chat {name}?': 'Envoyer ceci à la conversation Lark {name} ?',
  'Keep this note for all your future tasks?':
    'Garder cette note pour toutes vos prochaines tâches ?',
  'Keep this note for future tasks in this Space?':
    'Garder cette note pour les prochaines tâches de cet Espace ?',
  'Keep this note for this session?': 'Garder cette note pour cette session ?',
  'It may run what agents have written: {files}':
    'Cette commande peut exécuter des fichiers écrits par des agents : {files}',
  'It may run what agents have written: {files} and {count} more':
    'Cette commande peut exécuter des fichiers écrits par des agents : {files} et {count} de plus',
  'The model thinks: "{reason}"': 'Avis du modèle : « {reason} »',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} ne sait pas évaluer les étapes de façon fiable : c’est donc à vous que Quelix les soumet.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} est trop lent pour évaluer les étapes : c’est donc à vous que Quelix les soumet.',
  'A yes for the task covers only this command.':
    'Un oui pour la tâche vaut uniquement pour cette commande.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '« Autoriser pour cette tâche » autorise de nouveau exactement cette commande, même si des fichiers qu’elle utilise changent.',
  'A yes for the task covers only this file.':
    'Un oui pour la tâche vaut uniquement pour ce fichier.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'D’autres programmes peuvent exécuter ce fichier d’eux-mêmes ou suivre ce qu’il contient. Un oui pour la tâche vaut uniquement pour ce fichier.',
  'Let the page on {place} load something from {sites}?':
    'Autoriser la page sur {place} à charger du contenu depuis {sites} ?',
  'A yes for the task covers the whole program of the connector {name}.':
    'Un oui pour la tâche vaut pour tout le programme du connecteur {name}.',
  'A yes for the task covers all files that it creates.':
    'Un oui pour la tâche vaut pour tous les fichiers qu’elle crée.',
  'A yes for the task covers everything in this folder.':
    'Un oui pour la tâche vaut pour tout le contenu de ce dossier.',
  'A yes for the task covers every call of this tool.':
    'Un oui pour la tâche vaut pour chaque appel de cet outil.',
  'A yes for the task covers all tools of this connector that only read.':
    'Un oui pour la tâche vaut pour tous les outils de ce connecteur qui ne font que lire.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'Un oui pour la tâche vaut pour tous les champs de « {around} » sur {place}.',
  'A yes for the task covers whatever is entered there.':
    'Un oui pour la tâche vaut pour tout ce qui y est saisi.',
  'A yes for the task covers every "{name}" on {place}.':
    'Un oui pour la tâche vaut pour chaque « {name} » sur {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'Un oui pour la tâche vaut pour les choix, les tris et les recherches sur {place}.',
  'A yes for the task covers every message to this chat.':
    'Un oui pour la tâche vaut pour chaque message à cette conversation.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '« Toujours autoriser » vaut aussi pour les prochaines tâches de cet Espace, jusqu’à ce que vous choisissiez un autre mode d’approbation.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '« Toujours autoriser » vaut aussi pour les prochaines tâches de cet Espace, jusqu’à ce que vous choisissiez un autre mode d’approbation ou que change un fichier de la commande, package.json ou un fichier semblable. Les modifications d’autres fichiers n’y changent rien.',
  'Use a web page': 'Utiliser une page Web',
  'Click "{name}" on {place}?': 'Cliquer sur « {name} » sur {place} ?',
  'Click "{name}" at "{around}" on {place}?':
    'Cliquer sur « {name} » à côté de « {around} » sur {place} ?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    'Cliquer sur le bouton {number} sur {count} à côté de « {around} »{icon} sur {place} ?',
  'Choose "{choice}" at "{name}" on {place}?': 'Choisir « {choice} » pour « {name} » sur {place} ?',
  'Open an address on {place} that may change something there?':
    'Ouvrir sur {place} une adresse qui peut y modifier quelque chose ?',
  'Fill in "{name}" on {place}?': 'Remplir « {name} » sur {place} ?',
  'Fill in and send "{name}" on {place}?': 'Remplir « {name} » sur {place} et l’envoyer ?',
  'Type what you said for {site} into "{name}" on {place}?':
    'Saisir dans « {name} » sur {place} ce que vous avez indiqué pour {site} ?',
  'Open an address on {place} that contains what you said for {site}?':
    'Ouvrir sur {place} une adresse qui contient ce que vous avez indiqué pour {site} ?',
  'Pass what you said for {site} on to {name}?':
    'Transmettre à {name} ce que vous avez indiqué pour {site} ?',
  'Open {place}?': 'Ouvrir {place} ?',
  'Open pages on {place} and fill in fields there?':
    'Ouvrir des pages de {place} et y remplir des champs ?',
  'Answer this question of {place} with OK?': 'Répondre « OK » à cette question de {place} ?',
  'Ask the remote agent': 'Faire appel à l’agent distant',
  'Send this task to {name}?': 'Envoyer cette tâche à {name} ?',
  '{model} gives no answer.': '{model} ne donne aucune réponse.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'Un modèle plus grand, ou conçu pour utiliser des outils, s’en sortira peut-être mieux : choisissez-en un dans Réglages > Modèles.',
  'Ask for less at once, or try another model.':
    'Demandez-en moins à la fois, ou essayez un autre modèle.',
  'Long task': 'Longue tâche',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'L’agent a effectué {count} étapes et n’a pas encore terminé. Doit-il continuer ?',
  "{model} calls its tools in a way that can't be read.":
    '{model} appelle ses outils d’une façon illisible.',
  'The service of {model} withholds the answer because of its content rules.':
    'Le service de {model} retient la réponse en raison de ses règles de contenu.',
  '{model} uses its tools wrongly ({reason}).': '{model} utilise mal ses outils ({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model} répète les mêmes étapes sans avancer.',
  '{reason} Trying again.': '{reason} Nouvelle tentative.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} Les agents continuent sans l’outil {name}.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} est occupé par d’autres réponses. L’agent attend son tour.',
  'All browsers are in use. The agent waits until another task ends.':
    'Tous les navigateurs sont utilisés. L’agent attend qu’une autre tâche se termine.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} L’agent attend, puis reprend de lui-même.',
  'The e-mail address is not valid': 'L’adresse e-mail n’est pas valide',
  'Password must be at least 8 characters': 'Le mot de passe doit comporter au moins 8 caractères',
  'The invitation code is invalid': 'Le code d’invitation n’est pas valide',
  'An account with this e-mail address already exists':
    'Un compte existe déjà avec cette adresse e-mail',
  'The e-mail address or the password is wrong':
    'L’adresse e-mail ou le mot de passe est incorrect',
  'Mentions of the app': 'Mentions de l’application',
  Messages: 'Messages',
  Reactions: 'Réactions',
  Files: 'Fichiers',
  'This time has passed. Choose a later one.':
    'Cette heure est passée. Choisissez une heure ultérieure.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'Ce service cloud ne fonctionne que sur votre ordinateur et n’est pas connecté à Slack.',
  'The schedule is not valid: {reason}': 'La planification n’est pas valide : {reason}',
  'The header pattern is not valid: {pattern}': 'Le modèle d’en-tête n’est pas valide : {pattern}',
  'There is no bundle of this name': 'Aucun Bundle ne porte ce nom',
  '"{name}" can\'t be the name of a bundle': '« {name} » ne peut pas être le nom d’un Bundle',
  'Another Space has published a bundle of this name':
    'Un autre Espace a déjà publié un Bundle de ce nom',
  'There is no such bundle': 'Ce Bundle n’existe pas',
  'There is no such version': 'Cette version n’existe pas',
  'This profile belongs to another bundle': 'Ce profil appartient à un autre Bundle',
  'A published version never changes': 'Une version publiée ne change plus',
  "The profile doesn't name {path}": 'Le profil ne mentionne pas {path}',
  '{path} was changed meanwhile. Publish again.':
    '{path} a été modifié entre-temps. Publiez à nouveau.',
  'The bundle has become too large': 'Le Bundle est devenu trop volumineux',
  'This is not what was reviewed. Review the bundle again.':
    'Ce n’est pas ce qui a été examiné. Examinez à nouveau le Bundle.',
  'The file {path} is missing': 'Il manque le fichier {path}',
  'There is no published version with this handle, or it is private':
    'Aucune version publiée ne porte cet identifiant, ou elle est privée',
  'This bundle was changed meanwhile. Review it again.':
    'Ce Bundle a été modifié entre-temps. Examinez-le à nouveau.',
  'The profile was changed meanwhile. Review it again.':
    'Le profil a été modifié entre-temps. Examinez-le à nouveau.',
  'This request has expired': 'Cette demande a expiré',
  'Start again in Quelix.': 'Recommencez dans Quelix.',
  'May Quelix use your {name}?': 'Autoriser Quelix à utiliser « {name} » ?',
  'Your agents could then use it for {user}: {rights}.':
    'Vos agents pourront l’utiliser au nom de {user} : {rights}.',
  Allow: 'Autoriser',
  Refuse: 'Refuser',
  Connected: 'Connecté',
  'You can close this page and go back to Quelix.':
    'Vous pouvez fermer cette page et revenir à Quelix.',
  'Not connected': 'Non connecté',
  'Quelix may not use it. You can close this page.':
    'Quelix ne pourra pas l’utiliser. Vous pouvez fermer cette page.',
  "{name} can't be connected in this way": '{name} ne peut pas être connecté de cette façon',
  'This service has no sign-in': 'Ce service n’a pas de connexion par compte',
  Connectors: 'Connecteurs',
  Notebook: 'Carnet',
  'Notes that your agents keep for you from one task to the next.':
    'Des notes que vos agents gardent pour vous d’une tâche à l’autre.',
  'Add a note': 'Ajouter une note',
  'Read the notes': 'Lire les notes',
  'Remove a note': 'Supprimer une note',
  'Notice board': 'Tableau d’affichage',
  'Notices for everybody on this computer who knows the key of the board.':
    'Des annonces pour tous ceux qui, sur cet ordinateur, connaissent la clé du tableau.',
  'Key of the board': 'Clé du tableau',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'Inventez-en une d’au moins {count} caractères, ou prenez celle qu’on vous a donnée.',
  'The key needs at least {count} characters': 'La clé doit comporter au moins {count} caractères',
  'Post a notice': 'Afficher une annonce',
  'Read the notices': 'Lire les annonces',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'Envoie des messages à une adresse à vous, par exemple celle de votre domotique.',
  Address: 'Adresse',
  'Gets {"text": "…"} by POST.': 'Reçoit {"text": "…"} par POST.',
  Token: 'Token',
  'Sent as a bearer token.': 'Envoyé comme token Bearer.',
  'The address must begin with http:// or https://':
    'L’adresse doit commencer par http:// ou https://',
  'Send a message': 'Envoyer un message',
  'World clock': 'Horloge mondiale',
  'Tells the date and the time anywhere in the world.':
    'Donne la date et l’heure partout dans le monde.',
  'Tell the time': 'Donner l’heure',
  'Task not found': 'Tâche introuvable',
  'This link is invalid': 'Ce lien n’est pas valide',
  'The steps of this task are not on this service':
    'Les étapes de cette tâche ne sont pas sur ce service',
  'Space not found': 'Espace introuvable',
  'Project not found': 'Session introuvable',
  'This session was deleted': 'Cette session a été supprimée',
  'The changes are already in the Space': 'Les modifications sont déjà dans l’Espace',
  'The desktop is not connected': 'Le bureau n’est pas connecté',
  'This link leads to another session': 'Ce lien mène à une autre session',
  'Nothing has begun yet': 'Rien n’a encore commencé',
  'This link was revoked or has expired': 'Ce lien a été révoqué ou a expiré',
  'Sign in first': 'Connectez-vous d’abord',
  'Standalone (no model)': 'Local (sans modèle)',
  'This cloud service has no sign-in for {name}':
    'Ce service cloud ne propose pas de connexion à {name}',
  'The service failed to handle this request': 'Le service n’a pas pu traiter cette demande',
  'No Chromium browser was found on this computer':
    'Aucun navigateur Chromium n’a été trouvé sur cet ordinateur',
  'The browser did not answer on port {port}': 'Le navigateur n’a pas répondu sur le port {port}',
  'A browser needs a display, and there is none here':
    'Un navigateur a besoin d’un affichage graphique, et il n’y en a pas ici',
  'The browser ended at once': 'Le navigateur s’est aussitôt arrêté',
  '(no output)': '(aucune sortie)',
  'Exit code: {code}': 'Code de sortie : {code}',
  'none, it was ended by a signal': 'aucun, arrêté par un signal',
  'Ended after {count} seconds.': 'Arrêté au bout de {count} secondes.',
  'All of the output is in {path}': 'La sortie complète se trouve dans {path}',
  '… The rest of the output is not shown.': '… La suite de la sortie n’est pas affichée.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Git a été interrompu. S’il signale plus tard un verrou, supprimez {path}',
  'It needs task {id}, which failed.': 'Elle a besoin de la tâche {id}, qui a échoué.',
  'This name is too long for this computer: {name}':
    'Ce nom est trop long pour cet ordinateur : {name}',
  'The disk is full. Free some space and try again.':
    'Le disque est plein. Libérez de l’espace, puis réessayez.',
  'The disk has too little free space for these changes. Free some and try again.':
    'L’espace libre sur le disque ne suffit pas pour ces modifications. Libérez de l’espace, puis réessayez.',
  'The disk is read-only. Allow writing to it, and try again.':
    'Le disque est en lecture seule. Autorisez l’écriture, puis réessayez.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix n’a pas accès à {name}. Vérifiez les autorisations, puis réessayez.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} est ouvert dans un autre programme. Fermez-le, puis réessayez.',
  'Not found': 'Introuvable',
  '{name} already exists': '{name} existe déjà',
  "This can't be done while the installation is {state}":
    'Impossible dans l’état actuel de l’installation ({state})',
};

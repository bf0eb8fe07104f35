/*
 * Holds the Spanish wording of the program's messages, as one flat object from the English
 * sentence to its translation. The English text is itself the key, so there are no separate
 * message names: the sentences that sayDiskFailure passes to say, for instance, stand here letter
 * for letter. Names in braces, such as {path} or {count}, mark the places for values that come
 * with the message. The object is plain data without logic, and the Translation type checks its
 * form at compile time.
 */
import type { Translation } from './translation.ts';

/**
 * A key has to equal the English sentence to the character, so whoever rewords a message in the
 * code must change its key here too. Placeholders keep their English names but may move: "for
 * {site} into {name} on {place}" becomes name, place, site in Spanish. The braces in {"text": "…"}
 * are literal JSON and stay as they are. Commands, variables and labels of other programs, such as
 * OLLAMA_CONTEXT_LENGTH or "Run `ls`", are left untranslated because users must type or find them
 * exactly. Texts like '{reason} Trying again.' take a whole sentence as value, so reasons need
 * their own final period.
 */
export const texts: Translation = {
  'The file is no ZIP archive, or a part of it is missing':
    'El archivo no es un ZIP o está incompleto',
  'A skill contains a symbolic link: {path}': 'Una habilidad contiene un enlace simbólico: {path}',
  'The archive is protected with a password': 'El archivo comprimido está protegido con contraseña',
  'The files take more than {size} MB when unpacked':
    'Descomprimidos, los archivos ocupan más de {size} MB',
  'Not every computer can tell these two names apart: {other} and {name}':
    'No todos los equipos distinguen estos dos nombres: {other} y {name}',
  'There are more than {count} files in it': 'Contiene más de {count} archivos',
  'There is no such connector': 'Ese conector no existe',
  '{path} is damaged or has a mistake in it. Correct it, or delete it.':
    '{path} está dañado o contiene un error. Corrígelo o elimínalo.',
  'The agent backend that comes with Quelix has no such integration.':
    'El backend incluido en Quelix no ofrece esta integración.',
  'A skill that comes with Quelix stays':
    'Las habilidades que vienen con Quelix no se pueden eliminar',
  'Skill not found': 'No se encontró la habilidad',
  'File not found': 'No se encontró el archivo',
  'The archive holds no SKILL.md with a name and a description':
    'El archivo comprimido no contiene ningún SKILL.md con nombre y descripción',
  'This is no name of a skill': 'Ese nombre no sirve para una habilidad',
  'These settings were changed in another window. Look at them again.':
    'Estos ajustes se cambiaron en otra ventana. Vuelve a revisarlos.',
  'This has been decided already': 'Esto ya está decidido',
  'This note no longer exists': 'Esta nota ya no existe',
  'This note was changed in another window. Look at it again.':
    'Esta nota se cambió en otra ventana. Vuelve a revisarla.',
  'A note needs a text': 'La nota necesita un texto',
  'This text is too long for a note': 'Este texto es demasiado largo para una nota',
  'This memory is full. Archive notes that are no longer needed.':
    'Esta memoria está llena. Archiva las notas que ya no necesites.',
  'The Agent Plugin is no longer there': 'El plugin de agente ya no está ahí',
  'For the MCP server {name}': 'Para el servidor MCP {name}',
  'It is switched off.': 'Está desactivado.',
  'It names neither a command nor an address.': 'No indica ni un comando ni una dirección.',
  "It runs files of the plugin, which a profile can't carry.":
    'Ejecuta archivos del plugin que un perfil no puede llevar consigo.',
  'It needs a secret in its command line or address.':
    'Necesita un secreto en su línea de comandos o en su dirección.',
  'Not every computer allows this name for a file: {path}':
    'No todos los equipos permiten este nombre de archivo: {path}',
  "This is another plugin. It isn't imported with this one.":
    'Este es otro plugin. No se importa junto con este.',
  'This file is no JSON object.': 'Este archivo no es un objeto JSON.',
  'There is no plugin.json.': 'No hay ningún plugin.json.',
  "This is left out. A Space's profile has no place for it.":
    'Esto se omite: no tiene cabida en el perfil de un Espacio.',
  'It has neither skills nor MCP servers that a Space could use.':
    'No tiene habilidades ni servidores MCP que un Espacio pueda usar.',
  'The MCP server {name} runs a command on the computer of whoever uses it.':
    'El servidor MCP {name} ejecuta un comando en el equipo de quien lo usa.',
  'It has no name or no description.': 'Le falta el nombre o la descripción.',
  'The Agent Plugin has changed since it was reviewed. Select it again.':
    'El plugin de agente ha cambiado desde que se revisó. Vuelve a seleccionarlo.',
  "This Agent Plugin can't be converted": 'Este plugin de agente no se puede convertir',
  "The cloud service can't be reached": 'No se puede acceder al servicio en la nube',
  'The cloud answered with HTTP {status}': 'La nube respondió con HTTP {status}',
  'The profile of this bundle was changed on its way. Nothing was installed.':
    'El perfil de este Bundle se alteró por el camino. No se instaló nada.',
  '{path} was changed on its way. Nothing was installed.':
    '{path} se alteró por el camino. No se instaló nada.',
  'This bundle is too large': 'Este Bundle es demasiado grande',
  '{path} was changed on this computer. Install the bundle anew.':
    '{path} se modificó en este equipo. Vuelve a instalar el Bundle.',
  "{name} can't be started, so it can't be approved":
    '{name} no se puede iniciar, así que tampoco se puede aprobar',
  'This value was changed meanwhile. Look at it again.':
    'Este valor ha cambiado mientras tanto. Vuelve a revisarlo.',
  "The value can't be found in this computer's secret store":
    'El valor no está en el almacén de secretos de este equipo',
  'Still required: {list}': 'Todavía falta: {list}',
  "The MCP server {name} of this Space can't be started.":
    'No se puede iniciar el servidor MCP {name} de este Espacio.',
  'The MCP server {name} of this Space was changed since you approved it.':
    'El servidor MCP {name} de este Espacio ha cambiado desde que lo aprobaste.',
  "The MCP server {name} of this Space isn't used: a secret that it needs is missing.":
    'El servidor MCP {name} de este Espacio no se usa: le falta un secreto que necesita.',
  'This installation is not known on this computer': 'Esta instalación no consta en este equipo',
  'This installation was changed meanwhile. Look at it again.':
    'Esta instalación ha cambiado mientras tanto. Vuelve a revisarla.',
  'Value of {name}': 'Valor de {name}',
  'Secret {name} for {server}': 'Secreto {name} para {server}',
  'Folder {name}': 'Carpeta {name}',
  'Connection to {name}': 'Conexión con {name}',
  'Approval of {name}': 'Aprobación de {name}',
  'The Space profile was changed after this review. Review it again.':
    'El perfil del Espacio cambió después de esta revisión. Revísalo de nuevo.',
  '{path} seems to contain a secret in {places}. Replace it with {placeholder}, which can stand in "env" and "headers", and choose the file again.':
    '{path} parece contener un secreto en {places}. Sustitúyelo por {placeholder}, que puede figurar en «env» y «headers», y vuelve a elegir el archivo.',
  'These files stay on this computer, because they are hidden or contain keys: {list}':
    'Estos archivos se quedan en este equipo porque están ocultos o contienen claves: {list}',
  'This file is too large for a bundle': 'Este archivo es demasiado grande para un Bundle',
  '{path} was changed after this review. Review it again.':
    '{path} cambió después de esta revisión. Revísalo de nuevo.',
  'Others can\'t start the MCP server {name}, because it may run something else for them. Let it run a file of the bundle, or one package of an exact version such as "npx tool@1.2.3", without variables such as PATH or NODE_OPTIONS.':
    'Otras personas no podrán iniciar el servidor MCP {name}, porque en su equipo podría ejecutar otra cosa. Haz que ejecute un archivo del Bundle o un solo paquete de versión exacta, como «npx tool@1.2.3», sin variables como PATH o NODE_OPTIONS.',
  '{name} is only named. No registry is connected that would provide it.':
    '{name} solo se menciona. No hay conectado ningún registro que lo proporcione.',
  'This task was interrupted. Resume it to go on.':
    'Esta tarea se interrumpió. Reanúdala para continuar.',
  'This session has no open task': 'Esta sesión no tiene ninguna tarea abierta',
  'This question was answered elsewhere.': 'Esta pregunta se respondió en otro lugar.',
  'The task no longer waits for this answer.': 'La tarea ya no espera esta respuesta.',
  'This task was not interrupted': 'Esta tarea no se interrumpió',
  'Another task is at work in this session': 'Ya hay otra tarea en curso en esta sesión',
  'The task no longer waits for this decision.': 'La tarea ya no espera esta decisión.',
  'The Space profile was changed meanwhile. Look at it again.':
    'El perfil del Espacio ha cambiado mientras tanto. Vuelve a revisarlo.',
  'That folder is already used by another Space.': 'Otro Espacio ya usa esa carpeta.',
  'The permissions were changed meanwhile. Look at them again.':
    'Los permisos han cambiado mientras tanto. Vuelve a revisarlos.',
  'This folder cannot be reached.': 'No se puede acceder a esta carpeta.',
  'This file is too large to be shown': 'Este archivo es demasiado grande para mostrarlo',
  'This Git command is not allowed here': 'Este comando de Git no está permitido aquí',
  'This Git command was not confirmed. Preview it first.':
    'Este comando de Git no se confirmó. Consulta primero la vista previa.',
  'The Git setting "{setting}" of this folder could make the command do something else':
    'El ajuste de Git «{setting}» de esta carpeta podría hacer que el comando haga otra cosa',
  'Git ended without a reason': 'Git terminó sin indicar el motivo',
  'The folder of this Space cannot be reached.':
    'No se puede acceder a la carpeta de este Espacio.',
  'The Git repository of this folder belongs to another user.':
    'El repositorio Git de esta carpeta pertenece a otro usuario.',
  "Git can't read this folder: {reason}": 'Git no puede leer esta carpeta: {reason}',
  'This folder is the inside of a Git repository.':
    'Esta carpeta es el interior de un repositorio Git.',
  'A merge or another Git operation is not finished here.':
    'Aquí hay una fusión u otra operación de Git sin terminar.',
  'No branch is checked out in this folder.': 'En esta carpeta no hay ninguna rama activa.',
  'The Git setting "{setting}" of this folder keeps Quelix from storing its files.':
    'El ajuste de Git «{setting}» de esta carpeta impide que Quelix guarde sus archivos.',
  'Git is too old. Install a newer version.':
    'Git es demasiado antiguo. Instala una versión más reciente.',
  'Git is not installed.': 'Git no está instalado.',
  'No versions were kept of this task': 'No se guardaron versiones de esta tarea',
  'The files changed since this list of changes was made':
    'Los archivos han cambiado desde que se hizo esta lista de cambios',
  'The versions of this folder are gone': 'Las versiones de esta carpeta ya no están',
  'Version history needs a Git repository in this folder. Agree to it first.':
    'El historial de versiones necesita un repositorio Git en esta carpeta. Primero tienes que aceptarlo.',
  'No files have changed': 'No ha cambiado ningún archivo',
  'Version history is off for this Space.':
    'El historial de versiones está desactivado en este Espacio.',
  'This Space has no folder.': 'Este Espacio no tiene carpeta.',
  'The files or versions of this Space changed meanwhile. Look at them again.':
    'Los archivos o las versiones de este Espacio han cambiado mientras tanto. Vuelve a revisarlos.',
  'No model was used: only what your message names literally was done. For everything else choose a model in Settings > Models.':
    'No se usó ningún modelo: solo se hizo lo que tu mensaje dice literalmente. Para todo lo demás, elige un modelo en Ajustes > Modelos.',
  'There is no browser that could open a page here. The desktop application brings one for its agents.':
    'Aquí no hay ningún navegador que pueda abrir una página. La aplicación de escritorio trae uno para sus agentes.',
  'The model': 'El modelo',
  '{model} has no room left for its answer.': 'A {model} ya no le queda espacio para la respuesta.',
  '{model} can keep only a few pages in mind at once ({count} tokens), so longer tasks may fail.':
    '{model} solo puede retener unas pocas páginas a la vez ({count} tokens), así que las tareas largas pueden fallar.',
  'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.':
    'Pon «Context length» en {count} o más en los ajustes de Ollama, o inícialo con OLLAMA_CONTEXT_LENGTH={size}.',
  'Load it in LM Studio with a "Context Length" of {count} or more.':
    'Cárgalo en LM Studio con un «Context Length» de {count} o más.',
  'Start its server with a context of {count} tokens or more.':
    'Inicia su servidor con un contexto de {count} tokens o más.',
  'The connector {name} has more tools than the model has room for. The agents get {count} of them. Left out: {names}':
    'El conector {name} tiene más herramientas de las que caben en el modelo. Los agentes reciben {count}. Faltan: {names}',
  '(The model had no room to finish this answer.)':
    '(El modelo se quedó sin espacio para terminar esta respuesta.)',
  '(The tool call in this answer was not carried out.)':
    '(La llamada a una herramienta que aparece en esta respuesta no se ha ejecutado.)',
  '(The last change to {file} failed.)': '(El último cambio en {file} ha fallado.)',
  '(The last change to a file failed.)': '(El último cambio en un archivo ha fallado.)',
  '(The service withheld the rest of this answer because of its content rules.)':
    '(El servicio retuvo el resto de esta respuesta por sus normas de contenido.)',
  'The address of {model} is that of a web page, not of a service for programs.':
    'La dirección de {model} lleva a una página web, no a un servicio para programas.',
  'Complete it in Settings > Models.': 'Complétala en Ajustes > Modelos.',
  '{model} broke off its answer.': '{model} interrumpió su respuesta.',
  '{model} broke off its answer: {reason}': '{model} interrumpió su respuesta: {reason}',
  "{model} can't be reached at {host}.": 'No se puede acceder a {model} en {host}.',
  "{model} can't be reached at {host} ({reason}).":
    'No se puede acceder a {model} en {host} ({reason}).',
  'Is it running? Its address is in Settings > Models.':
    '¿Está en marcha? Su dirección está en Ajustes > Modelos.',
  'The service of {model} refused the key ({reason}).':
    'El servicio de {model} rechazó la clave ({reason}).',
  'Check it in Settings > Models.': 'Compruébala en Ajustes > Modelos.',
  "The service doesn't know {model} ({reason}).": 'El servicio no conoce {model} ({reason}).',
  'Check its name and address in Settings > Models.':
    'Comprueba su nombre y su dirección en Ajustes > Modelos.',
  'The service of {model} takes no more requests now ({reason}).':
    'El servicio de {model} no acepta más solicitudes por ahora ({reason}).',
  '{model} failed: {reason}': '{model} falló: {reason}',
  'You are not signed in with your subscription any more.':
    'Ya no tienes iniciada la sesión con tu suscripción.',
  'Sign in again in Settings > Models.': 'Vuelve a iniciar sesión en Ajustes > Modelos.',
  '"{address}" is not the address of a service.': '«{address}» no es la dirección de un servicio.',
  "{model} answers, but it calls no tools. Agents can't work without them: choose another model.":
    '{model} responde, pero no usa herramientas. Los agentes no pueden trabajar sin ellas: elige otro modelo.',
  '{model} has not answered within {count} seconds. If it runs on your computer, it may still be loading: try again in a while.':
    '{model} no ha respondido en {count} segundos. Si se ejecuta en tu equipo, quizá aún se esté cargando: inténtalo de nuevo dentro de un rato.',
  '{model} has not answered within {count} minutes. It may be too large for the computer that it runs on.':
    '{model} no ha respondido en {count} minutos. Quizá sea demasiado grande para el equipo en el que se ejecuta.',
  "The agents can't use your subscription here. Choose another model in Settings > Models.":
    'Los agentes no pueden usar tu suscripción aquí. Elige otro modelo en Ajustes > Modelos.',
  'This needs a model, and none is connected. Choose one in Settings > Models and send your message again. Without a model Quelix only does what a message names literally: "Run `ls`", or "Open https://example.com".':
    'Para esto hace falta un modelo y no hay ninguno conectado. Elige uno en Ajustes > Modelos y vuelve a enviar tu mensaje. Sin un modelo, Quelix solo hace lo que un mensaje dice literalmente y en inglés: «Run `ls`» u «Open https://example.com».',
  'The remote agent was not done within {count} seconds.':
    'El agente remoto no terminó en {count} segundos.',
  'The remote agent failed: {reason}': 'El agente remoto falló: {reason}',
  '{host} does not answer.': '{host} no responde.',
  '{host} is no service of remote agents.': '{host} no es un servicio de agentes remotos.',
  "{host} can't be reached.": 'No se puede acceder a {host}.',
  '{host} refused the request: {reason}': '{host} rechazó la solicitud: {reason}',
  '"{page}" answered in place of {host}. The address may be wrong, or a proxy may block it.':
    '«{page}» respondió en lugar de {host}. Puede que la dirección sea incorrecta o que un proxy la bloquee.',
  "{host} can't be reached ({reason}).": 'No se puede acceder a {host} ({reason}).',
  'the proxy refuses the user name or password': 'el proxy rechaza el usuario o la contraseña',
  'Check the key in Settings > Connectors.': 'Comprueba la clave en Ajustes > Conectores.',
  'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.':
    'Sin clave, Querit solo permite unas decenas de búsquedas al día. Puedes introducir una en Ajustes > Conectores.',
  "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.":
    'La búsqueda de Google está cerrada a nuevos clientes y, desde el 1 de enero de 2027, a todos. Elige otro servicio en Ajustes > Conectores.',
  'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.':
    'Comprueba la aplicación en Ajustes > Conectores. Si se creó en {address}, inicia Quelix con QUELIX_LARK_URL={address}.',
  '{host} wants you to sign in. Add a local connector with this command instead: {command}':
    '{host} requiere que inicies sesión. Añade en su lugar un conector local con este comando: {command}',
  'Start an MCP server': 'Iniciar un servidor MCP',
  'Start {name} of this Space?': '¿Iniciar {name} de este Espacio?',
  'Run a command': 'Ejecutar un comando',
  'Run this command?': '¿Ejecutar este comando?',
  "The connector {name} doesn't work: {reason}": 'El conector {name} no funciona: {reason}',
  'Connectors still starting: {names}. The agents get their tools as soon as they are ready.':
    'Conectores que aún se están iniciando: {names}. Los agentes recibirán sus herramientas en cuanto estén listas.',
  'Waiting for connectors that are still starting.':
    'Esperando a los conectores que aún se están iniciando.',
  'The connector {name} has not started yet.': 'El conector {name} todavía no se ha iniciado.',
  'There is no value for {names}.': 'No hay ningún valor para {names}.',
  '{host} refused the key. Change the value of {names}, and start Quelix again.':
    '{host} rechazó la clave. Cambia el valor de {names} y reinicia Quelix.',
  '{host} refused the key. Delete the connector, and add it again with the new key.':
    '{host} rechazó la clave. Elimina el conector y vuelve a añadirlo con la clave nueva.',
  'Its file with variables cannot be read: {path}':
    'No se puede leer su archivo de variables: {path}',
  'You can write the note in Settings > Memory, or turn on Auto Memory there.':
    'Puedes escribir la nota en Ajustes > Memoria o activar allí Memoria automática.',
  "{name} isn't installed.": '{name} no está instalado.',
  '{name} ended before it was ready.': '{name} terminó antes de estar listo.',
  'Use {name}': 'Usar {name}',
  'Use {name}: {action}?': '¿Usar {name}: {action}?',
  'Read outside the folder': 'Leer fuera de la carpeta',
  'Read {path}?': '¿Leer {path}?',
  'Line {number}:': 'Línea {number}:',
  'Create a file': 'Crear un archivo',
  'Change a file': 'Modificar un archivo',
  'Create {path}?': '¿Crear {path}?',
  'Change {path}?': '¿Modificar {path}?',
  '… and {count} more lines': '… y {count} líneas más',
  'Send a Lark message': 'Enviar un mensaje de Lark',
  'Send this to the Lark chat {name}?': '¿Enviar esto al chat de Lark {name}?',
  'Keep this note for all your future tasks?': '¿Guardar esta nota para todas tus tareas futuras?',
  'Keep this note for future tasks in this Space?':
    '¿Guardar esta nota para futuras tareas en este Espacio?',
  'Keep this note for this session?': '¿Guardar esta nota para esta sesión?',
  'It may run what agents have written: {files}':
    'Es posible que el comando ejecute archivos escritos por los agentes: {files}',
  'It may run what agents have written: {files} and {count} more':
    'Es posible que el comando ejecute archivos escritos por los agentes: {files} y {count} más',
  'The model thinks: "{reason}"': 'El modelo opina: «{reason}»',
  "{model} can't judge steps reliably, so Quelix asks you.":
    '{model} no sabe valorar los pasos de forma fiable, así que Quelix te pregunta.',
  '{model} is too slow to judge steps, so Quelix asks you.':
    '{model} es demasiado lento para valorar los pasos, así que Quelix te pregunta.',
  'A yes for the task covers only this command.':
    'Un sí para la tarea vale solo para este comando.',
  '"Allow for this task" allows exactly this command again, even if files that it uses change.':
    '«Permitir en esta tarea» vuelve a permitir exactamente este comando, aunque cambien los archivos que usa.',
  'A yes for the task covers only this file.': 'Un sí para la tarea vale solo para este archivo.',
  'Other programs may run or follow this file by themselves. A yes for the task covers only this file.':
    'Otros programas pueden ejecutar este archivo por sí solos o seguir lo que dice. Un sí para la tarea vale solo para este archivo.',
  'Let the page on {place} load something from {sites}?':
    '¿Permitir que la página de {place} cargue contenido de {sites}?',
  'A yes for the task covers the whole program of the connector {name}.':
    'Un sí para la tarea vale para todo el programa del conector {name}.',
  'A yes for the task covers all files that it creates.':
    'Un sí para la tarea vale para todos los archivos que cree.',
  'A yes for the task covers everything in this folder.':
    'Un sí para la tarea vale para todo lo que hay en esta carpeta.',
  'A yes for the task covers every call of this tool.':
    'Un sí para la tarea vale para cada llamada a esta herramienta.',
  'A yes for the task covers all tools of this connector that only read.':
    'Un sí para la tarea vale para todas las herramientas de este conector que solo leen.',
  'A yes for the task covers all fields at "{around}" on {place}.':
    'Un sí para la tarea vale para todos los campos de «{around}» en {place}.',
  'A yes for the task covers whatever is entered there.':
    'Un sí para la tarea vale para todo lo que se introduzca ahí.',
  'A yes for the task covers every "{name}" on {place}.':
    'Un sí para la tarea vale para cada «{name}» en {place}.',
  'A yes for the task covers choosing, sorting and searching on {place}.':
    'Un sí para la tarea vale para elegir, ordenar y buscar en {place}.',
  'A yes for the task covers every message to this chat.':
    'Un sí para la tarea vale para cada mensaje a este chat.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode.':
    '«Permitir siempre» vale también para las próximas tareas en este Espacio, hasta que elijas otro modo de aprobación.',
  '"Always allow" also covers later tasks in this Space, until you choose another approval mode or a file in the command, package.json or the like changes. Changes to other files don\'t matter.':
    '«Permitir siempre» vale también para las próximas tareas en este Espacio, hasta que elijas otro modo de aprobación o cambie un archivo del comando, package.json o similar. Los cambios en otros archivos no importan.',
  'Use a web page': 'Usar una página web',
  'Click "{name}" on {place}?': '¿Hacer clic en «{name}» en {place}?',
  'Click "{name}" at "{around}" on {place}?':
    '¿Hacer clic en «{name}» junto a «{around}» en {place}?',
  'Click button {number} of {count} at "{around}"{icon} on {place}?':
    '¿Hacer clic en el botón {number} de {count} junto a «{around}»{icon} en {place}?',
  'Choose "{choice}" at "{name}" on {place}?': '¿Elegir «{choice}» en «{name}» de {place}?',
  'Open an address on {place} that may change something there?':
    '¿Abrir una dirección de {place} que puede cambiar algo allí?',
  'Fill in "{name}" on {place}?': '¿Rellenar «{name}» en {place}?',
  'Fill in and send "{name}" on {place}?': '¿Rellenar «{name}» en {place} y enviarlo?',
  'Type what you said for {site} into "{name}" on {place}?':
    '¿Escribir en «{name}» de {place} lo que indicaste para {site}?',
  'Open an address on {place} that contains what you said for {site}?':
    '¿Abrir una dirección de {place} que contiene lo que indicaste para {site}?',
  'Pass what you said for {site} on to {name}?': '¿Pasar a {name} lo que indicaste para {site}?',
  'Open {place}?': '¿Abrir {place}?',
  'Open pages on {place} and fill in fields there?':
    '¿Abrir páginas de {place} y rellenar campos en ellas?',
  'Answer this question of {place} with OK?': '¿Responder «Aceptar» a esta pregunta de {place}?',
  'Ask the remote agent': 'Consultar al agente remoto',
  'Send this task to {name}?': '¿Enviar esta tarea a {name}?',
  '{model} gives no answer.': '{model} no da ninguna respuesta.',
  'A larger model, or one made for tools, may do better: choose one in Settings > Models.':
    'Quizá funcione mejor un modelo más grande o uno hecho para usar herramientas: elígelo en Ajustes > Modelos.',
  'Ask for less at once, or try another model.': 'Pide menos de una vez o prueba con otro modelo.',
  'Long task': 'Tarea larga',
  'The agent has taken {count} steps and is not done yet. Should it go on?':
    'El agente ha dado {count} pasos y aún no ha terminado. ¿Debe continuar?',
  "{model} calls its tools in a way that can't be read.":
    '{model} llama a sus herramientas de una forma que no se puede leer.',
  'The service of {model} withholds the answer because of its content rules.':
    'El servicio de {model} retiene la respuesta por sus normas de contenido.',
  '{model} uses its tools wrongly ({reason}).': '{model} usa mal sus herramientas ({reason}).',
  '{model} repeats the same steps without getting any further.':
    '{model} repite los mismos pasos sin avanzar.',
  '{reason} Trying again.': '{reason} Nuevo intento.',
  '{reason} The agents go on without the tool {name}.':
    '{reason} Los agentes siguen sin la herramienta {name}.',
  '{model} is busy with other answers. The agent waits for its turn.':
    '{model} está ocupado con otras respuestas. El agente espera su turno.',
  'All browsers are in use. The agent waits until another task ends.':
    'Todos los navegadores están en uso. El agente espera a que termine otra tarea.',
  '{reason} The agent waits and then goes on by itself.':
    '{reason} El agente espera y luego continúa por sí solo.',
  'The e-mail address is not valid': 'La dirección de correo no es válida',
  'Password must be at least 8 characters': 'La contraseña debe tener al menos 8 caracteres',
  'The invitation code is invalid': 'El código de invitación no es válido',
  'An account with this e-mail address already exists':
    'Ya existe una cuenta con esta dirección de correo',
  'The e-mail address or the password is wrong': 'El correo o la contraseña no son correctos',
  'Mentions of the app': 'Menciones de la aplicación',
  Messages: 'Mensajes',
  Reactions: 'Reacciones',
  Files: 'Archivos',
  'This time has passed. Choose a later one.': 'Esta hora ya ha pasado. Elige una posterior.',
  'This cloud service runs on your computer only and is not connected to Slack.':
    'Este servicio en la nube solo funciona en tu equipo y no está conectado a Slack.',
  'The schedule is not valid: {reason}': 'La programación no es válida: {reason}',
  'The header pattern is not valid: {pattern}': 'El patrón de la cabecera no es válido: {pattern}',
  'There is no bundle of this name': 'No hay ningún Bundle con este nombre',
  '"{name}" can\'t be the name of a bundle': '«{name}» no puede ser el nombre de un Bundle',
  'Another Space has published a bundle of this name':
    'Otro Espacio ya ha publicado un Bundle con este nombre',
  'There is no such bundle': 'Ese Bundle no existe',
  'There is no such version': 'Esa versión no existe',
  'This profile belongs to another bundle': 'Este perfil pertenece a otro Bundle',
  'A published version never changes': 'Una versión publicada ya no cambia',
  "The profile doesn't name {path}": 'El perfil no menciona {path}',
  '{path} was changed meanwhile. Publish again.':
    '{path} ha cambiado mientras tanto. Vuelve a publicar.',
  'The bundle has become too large': 'El Bundle se ha vuelto demasiado grande',
  'This is not what was reviewed. Review the bundle again.':
    'Esto no es lo que se revisó. Revisa el Bundle de nuevo.',
  'The file {path} is missing': 'Falta el archivo {path}',
  'There is no published version with this handle, or it is private':
    'No hay ninguna versión publicada con este identificador, o es privada',
  'This bundle was changed meanwhile. Review it again.':
    'Este Bundle ha cambiado mientras tanto. Revísalo de nuevo.',
  'The profile was changed meanwhile. Review it again.':
    'El perfil ha cambiado mientras tanto. Revísalo de nuevo.',
  'This request has expired': 'Esta solicitud ha caducado',
  'Start again in Quelix.': 'Empieza de nuevo en Quelix.',
  'May Quelix use your {name}?': '¿Puede Quelix usar «{name}»?',
  'Your agents could then use it for {user}: {rights}.':
    'Tus agentes podrían usarlo en nombre de {user}: {rights}.',
  Allow: 'Permitir',
  Refuse: 'Rechazar',
  Connected: 'Conectado',
  'You can close this page and go back to Quelix.': 'Puedes cerrar esta página y volver a Quelix.',
  'Not connected': 'Sin conectar',
  'Quelix may not use it. You can close this page.':
    'Quelix no podrá usarlo. Puedes cerrar esta página.',
  "{name} can't be connected in this way": '{name} no se puede conectar de esta forma',
  'This service has no sign-in': 'Este servicio no tiene inicio de sesión',
  Connectors: 'Conectores',
  Notebook: 'Cuaderno',
  'Notes that your agents keep for you from one task to the next.':
    'Notas que tus agentes conservan de una tarea a la siguiente.',
  'Add a note': 'Añadir una nota',
  'Read the notes': 'Leer las notas',
  'Remove a note': 'Quitar una nota',
  'Notice board': 'Tablón de anuncios',
  'Notices for everybody on this computer who knows the key of the board.':
    'Anuncios para todos los usuarios de este equipo que conozcan la clave del tablón.',
  'Key of the board': 'Clave del tablón',
  'Make one up, of at least {count} characters, or take the one that somebody gave you.':
    'Inventa una de al menos {count} caracteres o usa la que te hayan dado.',
  'The key needs at least {count} characters': 'La clave debe tener al menos {count} caracteres',
  'Post a notice': 'Publicar un anuncio',
  'Read the notices': 'Leer los anuncios',
  Webhook: 'Webhook',
  'Sends messages to an address of yours, such as that of a home automation.':
    'Envía mensajes a una dirección tuya, como la de tu domótica.',
  Address: 'Dirección',
  'Gets {"text": "…"} by POST.': 'Recibe {"text": "…"} por POST.',
  Token: 'Token',
  'Sent as a bearer token.': 'Se envía como token de portador.',
  'The address must begin with http:// or https://':
    'La dirección debe empezar por http:// o https://',
  'Send a message': 'Enviar un mensaje',
  'World clock': 'Reloj mundial',
  'Tells the date and the time anywhere in the world.':
    'Dice la fecha y la hora de cualquier lugar del mundo.',
  'Tell the time': 'Decir la hora',
  'Task not found': 'No se encontró la tarea',
  'This link is invalid': 'Este enlace no es válido',
  'The steps of this task are not on this service':
    'Los pasos de esta tarea no están en este servicio',
  'Space not found': 'No se encontró el Espacio',
  'Project not found': 'No se encontró la sesión',
  'This session was deleted': 'Esta sesión se ha eliminado',
  'The changes are already in the Space': 'Los cambios ya están en el Espacio',
  'The desktop is not connected': 'El escritorio no está conectado',
  'This link leads to another session': 'Este enlace lleva a otra sesión',
  'Nothing has begun yet': 'Todavía no ha empezado nada',
  'This link was revoked or has expired': 'Este enlace se revocó o ha caducado',
  'Sign in first': 'Primero inicia sesión',
  'Standalone (no model)': 'Local (sin modelo)',
  'This cloud service has no sign-in for {name}':
    'Este servicio en la nube no permite iniciar sesión en {name}',
  'The service failed to handle this request': 'El servicio no pudo procesar esta solicitud',
  'No Chromium browser was found on this computer':
    'No se encontró ningún navegador Chromium en este equipo',
  'The browser did not answer on port {port}': 'El navegador no respondió en el puerto {port}',
  'A browser needs a display, and there is none here':
    'El navegador necesita un entorno gráfico y aquí no lo hay',
  'The browser ended at once': 'El navegador se cerró enseguida',
  '(no output)': '(sin salida)',
  'Exit code: {code}': 'Código de salida: {code}',
  'none, it was ended by a signal': 'ninguno, lo terminó una señal',
  'Ended after {count} seconds.': 'Terminado después de {count} segundos.',
  'All of the output is in {path}': 'Toda la salida está en {path}',
  '… The rest of the output is not shown.': '… El resto de la salida no se muestra.',
  'Git was interrupted. If it reports a lock later, delete {path}':
    'Se interrumpió Git. Si más tarde avisa de un bloqueo, elimina {path}',
  'It needs task {id}, which failed.': 'Necesita la tarea {id}, que ha fallado.',
  'This name is too long for this computer: {name}':
    'Este nombre es demasiado largo para este equipo: {name}',
  'The disk is full. Free some space and try again.':
    'El disco está lleno. Libera espacio e inténtalo de nuevo.',
  'The disk has too little free space for these changes. Free some and try again.':
    'No hay suficiente espacio libre en el disco para estos cambios. Libera espacio e inténtalo de nuevo.',
  'The disk is read-only. Allow writing to it, and try again.':
    'El disco es de solo lectura. Permite la escritura e inténtalo de nuevo.',
  'Quelix has no access to {name}. Check its permissions, and try again.':
    'Quelix no tiene acceso a {name}. Comprueba los permisos e inténtalo de nuevo.',
  '{name} is open in another program. Close it there, and try again.':
    '{name} está abierto en otro programa. Ciérralo allí e inténtalo de nuevo.',
  'Not found': 'No encontrado',
  '{name} already exists': '{name} ya existe',
  "This can't be done while the installation is {state}":
    'No se puede hacer en el estado actual de la instalación ({state})',
};

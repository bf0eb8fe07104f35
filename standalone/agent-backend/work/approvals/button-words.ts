import querystring from 'node:querystring';

/** Whole names of buttons that only search, or leaf through what was found. */
const LOOKING = new Set(
  [
    'search|find|earlier|later|show more|load more|next page|previous page',
    'suchen|suche|finden|früher|später|mehr anzeigen|mehr laden|nächste seite|vorherige seite',
    'buscar|encontrar|antes|más temprano|más tarde|mostrar más|ver más|cargar más',
    'página siguiente|siguiente página|página anterior',
    'rechercher|chercher|trouver|plus tôt|plus tard|afficher plus|voir plus|charger plus',
    'page suivante|page précédente',
    'cerca|trova|prima|più tardi|mostra altro|mostra di più|carica altro',
    'pagina successiva|pagina precedente',
    'поиск|искать|найти|раньше|позже|показать ещё|показать еще|загрузить ещё|загрузить еще',
    'следующая страница|предыдущая страница',
    '検索|検索する|探す|もっと早く|もっと遅く|もっと見る|さらに表示|さらに読み込む|次のページ|前のページ',
    '검색|검색하기|찾기|더 일찍|더 늦게|더 보기|더보기|더 불러오기|다음 페이지|이전 페이지',
    '搜索|查找|更早|更晚|显示更多|查看更多|加载更多|下一页|上一页',
    '搜尋|尋找|顯示更多|查看更多|載入更多|下一頁|上一頁',
    'بحث|ابحث|أبكر|سابقًا|لاحقًا|عرض المزيد|تحميل المزيد|الصفحة التالية|الصفحة السابقة',
  ].flatMap((names) => names.split('|')),
);

/** To delete, remove, cancel, confirm, unsubscribe or publish something. Nouns aren't among them. */
const COMMAND = new RegExp(
  `^(?:${[
    'delete|remove|cancel|confirm|unsubscribe|publish',
    'lösche?n?|entfernen?|abbrechen|stornieren?|kündigen?|bestätigen?|abbestellen|veröffentlichen?',
    'eliminar?|borrar?|quitar?|cancelar?|anular?|confirmar?|darse de baja|publicar?',
    'supprimer|retirer|annuler|confirmer|se désabonner|se désinscrire|publier',
    'eliminare?|cancellare?|rimuov(?:i|ere)|annullare?|confermare?|disiscriviti|pubblicare?',
    'удалить|убрать|отменить|подтвердить|отписаться|опубликовать',
    '(?:削除|取消|取り消し|キャンセル|確認|解除|配信停止|公開)(?:する|します)?|取り消す|取り消します',
    '(?:삭제|제거|취소|확인|구독 ?취소|게시)(?:하기|합니다)?',
    'حذف|احذف|إزالة|إلغاء|تأكيد|نشر',
  ].join(
    '|',
  )})(?![\\p{L}\\p{M}\\d])|^(?:删除|移除|取消|确认|退订|发布(?!会)|刪除|確認|退訂|發布(?!會)|發佈)`,
  'iu',
);
/** Some sites name a program, as in "delete.php". */
const COMMANDS_IN_ADDRESS =
  /^\s*(?:delete|remove|cancel|confirm|unsubscribe|publish)(?:\.(?:aspx?|cgi|do|jsp|php))?\s*$/i;
/** The names of parameters that say what to do. */
const SAYS_WHAT_TO_DO =
  /^_?(?:action|act|do|op|operation|cmd|command|method|task|event)(?:\[\d*\])?$/i;
/** Sites ask for such a key only where something changes. */
const KEY_TO_CHANGE = /nonce|csrf|xsrf/i;

export function isToLook(name: string): boolean {
  return LOOKING.has(withoutSymbols(name).replace(/\s+/g, ' ').toLowerCase());
}

/** A name such as "› Next page" begins with the symbol that the page shows, and then says what it means. */
function withoutSymbols(name: string): string {
  return name.replace(/^[^\p{L}\p{N}]+|(?<=[\p{L}\p{M}\p{N}])[^\p{L}\p{M}\p{N}]+$/gu, '');
}

/** Whether a link says that it does something, instead of leading somewhere. */
export function saysThatItActs(address: string, name = ''): boolean {
  const { origin, pathname, searchParams, hash } = new URL(address);
  // Many pages keep the path of what they show there.
  const [, route] = /^#!?(\/.*)/.exec(hash) ?? [];
  if (route && saysThatItActs(origin + route)) return true;
  // Sites read codes as what they stand for, and leave out what follows a semicolon.
  const parts = querystring
    .unescape(pathname)
    .replace(/;[^/]*/g, '')
    .split('/');
  const last = parts.findLast((part) => /\D/.test(part.trim())) ?? '';
  const isCommand = (value: string) =>
    COMMANDS_IN_ADDRESS.test(value) || /^\s*trash\s*$/i.test(value);
  return (
    COMMAND.test(withoutSymbols(name)) ||
    COMMANDS_IN_ADDRESS.test(last) ||
    [...searchParams].some(
      ([key, value]) =>
        KEY_TO_CHANGE.test(key) ||
        COMMANDS_IN_ADDRESS.test(key) ||
        (SAYS_WHAT_TO_DO.test(key) && isCommand(value)),
    )
  );
}

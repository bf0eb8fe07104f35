/*
 * Exports an empty table, so this locale brings no texts of its own.
 */
import type { TranslationTable } from '../translation-table.ts';

const table: TranslationTable = {};
export default table;

import type { TranslationTable } from '../index.ts';

const table: TranslationTable = {};
export default table;

/*
 * Joins the Korean texts, one JSON file to a namespace, with the menu texts of the bridge into a
 * single table.
 */
import { nativeMenu } from '#bridge/menu-texts/ko.ts';
import type { TranslationTable } from '../translation-table.ts';
import agents from './agents.json';
import chat from './chat.json';
import common from './common.json';
import connectors from './connectors.json';
import dashboard from './dashboard.json';
import folder from './folder.json';
import layout from './layout.json';
import markdown from './markdown.json';
import setting from './setting.json';
import triggers from './triggers.json';
import update from './update.json';
import workforce from './workforce.json';

/**
 * `nativeMenu` stands after the spread, so it replaces a key of that name in layout.json.
 */
const table: TranslationTable = {
  agents,
  layout: { ...layout, nativeMenu },
  dashboard,
  workforce,
  chat,
  common,
  connectors,
  folder,
  markdown,
  setting,
  update,
  triggers,
};
export default table;

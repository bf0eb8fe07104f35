export { Zap as AutomationIcon } from 'lucide-react';

// Image addresses.
export { default as CURSOR_ICON } from './brand-icons/cursor.svg';
export { default as LARK_ICON } from './brand-icons/lark.svg';
export { default as TELEGRAM_ICON } from './brand-icons/telegram.svg';
export { default as VSCODE_ICON } from './brand-icons/vscode.svg';
export { default as WHATSAPP_ICON } from './brand-icons/whatsapp.svg';

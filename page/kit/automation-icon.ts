export { Zap as AutomationIcon } from 'lucide-react';

import { useModelReadiness } from '../chat/composer/models/model-readiness.ts';
import { useAddressParameter } from '../chat/link-parameters.ts';
import { replaySharedTask } from './replay-shared-task.ts';

/** Shows nothing. Plays the shared task that the page's address leads to. */
export function SharedTaskLink() {
  const { isConfigLoaded } = useModelReadiness();
  useAddressParameter('share_token', (link) => void replaySharedTask(link), isConfigLoaded);
  return null;
}

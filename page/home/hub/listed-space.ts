import type { Space } from '#page/foundation/spaces/space-records.ts';
import type { SpaceFigures } from '../space-sessions.ts';

export interface ListedSpace {
  space: Space;
  name: string;
  /** Undefined while the history isn't known. */
  figures: SpaceFigures | undefined;
}

export interface SpacesViewProps {
  spaces: ListedSpace[];
  /** Called with the ids of those that are rendered, separated by blanks. */
  onShow: (spaceIds: string) => void;
}

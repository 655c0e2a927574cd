import type { IconName } from '#ui/pictures/icons';
import type { Message, Severity } from './message.service.ts';

/** Who wrote a message whose sender isn't known. */
export const FIXED_SENDER = 'Norvane';

interface Look {
  icon: IconName;
  /** Class that colours what stands in it. */
  state: string;
}

const LOOKS: Record<Severity, Look> = {
  info: { icon: 'information-circle', state: 'is-info' },
  warning: { icon: 'warning', state: 'is-warning' },
  alert: { icon: 'alert-circle', state: 'is-armed' },
};

/** Undefined for a message that doesn't say how urgent it is. */
export const lookOf = ({ severity }: Message): Look | undefined => (severity ? LOOKS[severity] : undefined);

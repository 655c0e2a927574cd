import type { PanelEvent } from '#core/events/panel-event';
import type { ArmState } from './arm-state.ts';
import type { Area } from './panel-areas.ts';

/**
 * The event that brought the area into its state; its `actor` says who did it. Undefined when the newest events tell of something
 * else, so that nobody is named for what he didn't do. `wordForArea`: panels call an area by its name, or "Area 2".
 */
export function lastChange(events: readonly PanelEvent[], area: Area, others: readonly Area[], wordForArea: string): PanelEvent | undefined {
  const isNamed = ({ id, name }: Area, { text }: PanelEvent) => (!!name && text.includes(name)) || text.includes(`${wordForArea} ${id}`);
  const isOthers = (event: PanelEvent) => !isNamed(area, event) && others.some(other => other.id !== area.id && isNamed(other, event));
  const event = events.find(event => event.actor !== undefined && !isOthers(event));
  return event && stateAfter(event) === area.state ? event : undefined;
}

function stateAfter({ icon }: PanelEvent): ArmState | undefined {
  if (icon.name === 'lock-open-sharp') return 'disarmed';
  if (icon.color === 'quaternary') return 'stay';
  return icon.name === 'lock-closed-sharp' ? 'armed' : undefined;
}

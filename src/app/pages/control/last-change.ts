import type { PanelEvent } from '#core/events/panel-event';
import type { ArmState } from './arm-state.ts';
import type { Area } from './panel-areas.ts';

/**
 * The event that brought the area into its state; its `actor` says who did it. Undefined when the newest events tell of something
 * else, so that nobody is named for what he didn't do. `areas` are all of the panel's. With a `word` for them, its log calls
 * them by their numbers: "Area 2".
 */
export function lastChange(events: readonly PanelEvent[], area: Area, areas: readonly Area[], word?: string): PanelEvent | undefined {
  const callNames = areas.flatMap(({ id, name }) => [{ id, name }, ...(word ? [{ id, name: `${word} ${id}` }] : [])]).filter(({ name }) => name);
  callNames.sort((a, b) => b.name.length - a.name.length); // "Guest house" before "house"
  const event = events.find(({ actor, text }) => {
    const named = callNames.find(({ name }) => text.includes(name));
    return actor !== undefined && (!named || named.id === area.id);
  });
  return event && stateAfter(event) === area.state ? event : undefined;
}

function stateAfter({ icon }: PanelEvent): ArmState | undefined {
  if (icon.name === 'lock-open-sharp') return 'disarmed';
  if (icon.color === 'quaternary') return 'stay';
  return icon.name === 'lock-closed-sharp' ? 'armed' : undefined;
}

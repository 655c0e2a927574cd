/*
 * Lists, renames and switches zones, outputs and keypads with handlers made per kind. Each change
 * is written into the live device once the checks are through, and the reply is then read back
 * from the panel by record.
 */
import type { Answers, Request } from '../table.ts';
import { confirmingUser, forPanel, orderingUser, reach, Refusal, type Access } from './access.ts';
import { find, listOf } from './lists.ts';
import type { CrowState, Panel, Zone } from './state.ts';

type Kind = 'zones' | 'outputs' | 'keypads';

/** Zones, outputs and keypads. */
export function deviceAnswers(state: CrowState): Answers {
  const list = (kind: Kind) => forPanel(state, ({ panel }) => ({ body: listOf<object>(panel[kind]).map(({ id }) => record(panel, kind, id)) }));
  const rename = (kind: Kind) =>
    forPanel(state, (access, request) => {
      const device = find<{ name: string }>(access.panel[kind], request.place['output_id']);
      reach(access);
      confirmingUser(access, request);
      const { name } = (request.body ?? {}) as { name?: string };
      if (!name) throw new Refusal(400, { name: ['This field may not be blank.'] });
      device.name = name;
      return changed(access, kind, request);
    });
  const set = (kind: 'zones' | 'outputs', field: 'bypass' | 'state') =>
    forPanel(state, (access, request) => {
      const device = find<object>(access.panel[kind], request.place['output_id']);
      // The body alone decides the new value; OnCrow and OffCrow share this handler. Only real
      // booleans pass, so "true" and 1 are refused.
      const value = (request.body as Record<string, unknown> | undefined)?.[field];
      if (typeof value !== 'boolean') throw new Refusal(400, { [field]: ['A valid boolean is required.'] });
      reach(access);
      orderingUser(access);
      Object.assign(device, { [field]: value });
      return changed(access, kind, request);
    });
  return {
    getZones: list('zones'),
    getOutputs: list('outputs'),
    getKeypads: list('keypads'),
    getZonesById: forPanel(state, (access, request) => {
      // The lookup serves as a check: for an unknown zone, record would answer with little more
      // than the id.
      find<object>(access.panel.zones, request.place['output_id']);
      return changed(access, 'zones', request);
    }),
    changeZoneConfig: rename('zones'),
    changeOutputConfig: rename('outputs'),
    ChangeKeypadConfigCrow: rename('keypads'),
    BypassCrow: set('zones', 'bypass'),
    OnCrow: set('outputs', 'state'),
    OffCrow: set('outputs', 'state'),
  };
}

const changed = ({ panel }: Access, kind: Kind, { place }: Request) => ({ body: record(panel, kind, Number(place['output_id'])) });

/** A sensor's zone shows what it measures. */
function record(panel: Panel, kind: Kind, id: number): object {
  // Climate values are in hundredths, so 1875 is shown as 18.75. The test below is against
  // undefined so that 0 degrees still appears.
  const measured = kind === 'zones' ? panel.climate[id]?.temperature : undefined;
  return { id, ...panel[kind][id], ...(measured !== undefined && ({ temperature: measured / 100 } satisfies Partial<Zone>)) };
}

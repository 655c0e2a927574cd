/*
 * Lists, takes and deletes the pictures of a panel's cameras and serves their image files. Only a
 * small record is stored for a picture; the image is painted from it whenever its address is
 * opened. `pictureRecord` builds that address and `pictureFile` takes it apart again, so the two
 * patterns have to change together.
 */
import type { Clock } from '../clock.ts';
import { paint } from '../home/camera-picture.ts';
import { SECRETS } from '../home/secrets.ts';
import { originOf, type Call, type Reply } from '../service.ts';
import type { Answers } from '../table.ts';
import { forPanel, nameOf, orderingUser, reach, Refusal, type Access } from './access.ts';
import { add, find, listOf, newestFirst, paged } from './lists.ts';
import { nameInText, type EventLog } from './log.ts';
import { TYPES, type CrowState, type Picture } from './state.ts';

export function pictureAnswers(state: CrowState, clock: Pick<Clock, 'iso'>, log: EventLog): Answers {
  return {
    getPictures: forPanel(state, (access, call) =>
      paged(
        call,
        newestFirst(listOf(access.panel.pictures)).map(picture => pictureRecord(access, call, picture)),
      ),
    ),
    getPicturesById: forPanel(state, (access, call) => {
      const id = call.place['output_id'];
      return { body: pictureRecord(access, call, { id: Number(id), ...find(access.panel.pictures, id) }) };
    }),
    TakePictureCrow: forPanel(state, (access, request) => {
      const { panel, account } = access;
      // All checks come before the record is added, so a refused request leaves neither a picture
      // nor an event.
      const zone = find(panel.zones, request.place['output_id']);
      if ((request.body as { client_secret?: string } | undefined)?.client_secret !== SECRETS.clientSecret)
        throw new Refusal(400, { client_secret: ['This field is required.'] });
      if (zone.device_config.camera !== 1) throw new Refusal(400, `${zone.name} has no camera.`);
      reach(access);
      orderingUser(access);
      const by = nameInText(nameOf(account));
      const picture = { zone: Number(request.place['output_id']), type: 0, created: clock.iso() };
      const id = add(panel.pictures, picture);
      // Written directly, because `EventLog` leaves pictures out when it compares panels. Both
      // entries follow at once, as there is no real camera to wait for.
      log.write(panel, 'pictureStarted', `${zone.name} takes a picture for ${by}`);
      log.write(panel, 'pictureTaken', `${zone.name}: picture taken for ${by}`);
      return { status: 201, body: pictureRecord(access, request, { id, ...picture }) };
    }),
    DeletePictureCrow: forPanel(state, ({ panel }, { place }) => {
      // Gives a 404 for an unknown id, which `delete` alone would accept.
      find(panel.pictures, place['output_id']);
      delete panel.pictures[place['output_id']!];
      return { status: 204 };
    }),
  };
}

/**
 * The zone's name is looked up anew for each reply, so older pictures show a renamed zone under
 * its new name.
 */
const pictureRecord = ({ mac, panel }: Access, call: Call, picture: Picture & { id: number }): object => ({
  ...picture,
  zone_name: panel.zones[picture.zone]?.name ?? '',
  url: `${originOf(call)}/media/${mac}/${picture.id}.png`,
});

/** The picture files. They are opened without the app, so without a token. */
export function pictureFile(state: CrowState, call: Call): Reply | undefined {
  const [, mac = '', id = ''] = /^\/media\/([^/]+)\/(\d+)\.png$/.exec(call.path) ?? [];
  const picture = state.panels[mac]?.pictures[id];
  // An unknown panel or picture gives undefined instead of a `Refusal`.
  if (!picture) return undefined;
  const isOutside = state.panels[mac]!.zones[picture.zone]?.type === TYPES.outdoorCamera;
  const hour = new Date(picture.created).getHours();
  // The hour is in the time zone of the process: 06:59 is night, 07:00 is day and 20:00 is night
  // again. The id as `variant` gives a picture the same input each time it is opened.
  return { type: 'image/png', body: paint({ isOutside, isNight: hour < 7 || hour >= 20, hasVisitor: picture.type !== 0, variant: Number(id) }) };
}

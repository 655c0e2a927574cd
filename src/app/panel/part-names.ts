import type { TranslatePipe } from '#core/texts/translate.pipe';

interface Part {
  id: number | string;
  name?: string | undefined;
}

/** A part of the home without a name is called by its kind and number, like "Zone 3". */
export const withName =
  (kind: 'AREA' | 'KEYPAD' | 'OUTPUT' | 'ROOM' | 'ZONE', tp: TranslatePipe) =>
  <T extends Part>(part: T): T & { name: string } => ({ ...part, name: part.name?.trim() || `${tp.transform(kind)} ${part.id}`.trim() });

/** The same for the zone on a Crow panel's picture. A zone that was deleted may have left neither name nor number. */
export const withZoneName =
  (tp: TranslatePipe) =>
  <T extends { zone: number | string; zone_name: string }>(picture: T): T => ({
    ...picture,
    zone_name: picture.zone ? withName('ZONE', tp)({ id: picture.zone, name: picture.zone_name }).name : picture.zone_name,
  });

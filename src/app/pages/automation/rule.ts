import { IANAZone } from 'luxon';
import * as z from 'zod/mini';
import { text } from '#core/records/list-of';

// The documents that the home's rules engine reads: no name and no fixed word in them may change.

const id = z.union([z.string(), z.number()]);
const timezone = z.string().check(z.refine(name => IANAZone.isValidZone(name)));
/** 0 is Sunday. */
const days = z.array(z.number().check(z.minimum(0), z.maximum(6))).check(z.minLength(1));

/** At a time of day, or with the sun. */
export const Schedule = z.looseObject({
  type: z.literal('schedule'),
  /** By the clock in `timezone`. With the sun: when it rose or set on the day on which this was written. */
  hours: z.number(),
  minutes: z.number(),
  days,
  isSunrise: z.boolean(),
  isSunset: z.boolean(),
  latitude: z.number(),
  longitude: z.number(),
  timezone,
  /** The next run, like "2024-05-06T05:30:00.000Z". */
  nextDate: z.optional(z.string().check(z.refine(time => !Number.isNaN(Date.parse(time))))),
});
export type Schedule = z.infer<typeof Schedule>;

/** Something happens to a device. Which other fields there are depends on the vendor. */
export const Happening = z.looseObject({
  type: z.string(),
  /** Keys of texts, but `device` is the device's own name. */
  name: z.looseObject({ action: z.string(), device: z.string(), state: text }),
});
export type Happening = z.infer<typeof Happening>;

export const Trigger = z.union([Schedule, Happening]);
export type Trigger = Schedule | Happening;
export const isSchedule = (trigger: { type: string }): trigger is Schedule => trigger.type === 'schedule';

/** The actions of a rule made here all do the same, each to another device. Rules from elsewhere may mix them. */
export const Action = z.looseObject({ type: z.string(), function: z.string(), deviceId: id, deviceName: z.string() });
export type Action = z.infer<typeof Action>;
export const Actions = z.array(Action).check(z.minLength(1));

const Test = z.looseObject({ fact: z.string(), operator: z.string() });

/** Only between two times, on some days. */
export const TimeWindow = z.looseObject({
  type: z.literal('SCHEDULE'),
  timezone,
  all: z.tuple([z.extend(Test, { value: z.string() }), z.extend(Test, { value: z.string() }), z.extend(Test, { value: days })]),
});
export type TimeWindow = z.infer<typeof TimeWindow>;

/** Only while each of these devices is in that state. */
export const DeviceStates = z.looseObject({
  type: z.string(),
  all: z.array(z.looseObject({ name: z.looseObject({ action: z.string(), device: z.string(), state: text }) })).check(z.minLength(1)),
});
export type DeviceStates = z.infer<typeof DeviceStates>;

export type Condition = TimeWindow | DeviceStates;
export const isTimeWindow = (condition: { type: string }): condition is TimeWindow => condition.type === 'SCHEDULE';

/** Unchecked: other versions of the app write these, too. */
export interface AutomationRuleRecord {
  trigger: { type: string; [field: string]: unknown };
  conditions: { all: unknown[]; type?: string; timezone?: string; [field: string]: unknown };
  event: { type: string; params: { actions: unknown[]; [field: string]: unknown }; [field: string]: unknown };
  disabled: boolean;
  type: string;
  [field: string]: unknown;
}

// ── What rules can be made of ──

const Status = z.looseObject({
  name: text,
  /** What is true of the device in this state; of a Z-Wave device that is one thing. */
  attributes: z.nullish(z.union([z.array(z.looseObject({ name: z.string(), value: z.unknown() })), z.looseObject({ name: z.string(), value: z.unknown() })])),
  color: text,
  /** The hub's own word for it. */
  triggerName: text,
});
export type Status = z.infer<typeof Status>;

/** An entry of the catalogue: something that can start a rule, be its condition or be done, in all homes of a vendor. */
export const AutomationCatalogRecord = z.looseObject({
  eventType: z.string(),
  /** Key of its text; no two entries of a vendor have the same. */
  name: z.string(),
  /** "ZONE", "GROUP" and so on; of a Z-Wave device the interface. */
  deviceType: z.string(),
  /** The vendor's own types of the zones or hub devices that the entry is for; entries about anything else need none. */
  deviceTypeIDs: z.nullish(z.array(id)),
  shortName: text,
  statuses: z.nullish(z.array(Status)),
  multiplePickable: z.nullish(z.boolean()),
  disabledAsTrigger: z.nullish(z.boolean()),
  disabledAsCondition: z.nullish(z.boolean()),
});
export type AutomationCatalogRecord = z.infer<typeof AutomationCatalogRecord>;

/** A device, an area or whatever else a rule can be about, as one entry of the catalogue offers it. */
export interface Element {
  id: string | number;
  name: string;
  /** Of a camera. */
  channelId?: string;
  /** What a Crow panel calls zones of its type. */
  shortTypeName?: string;
  /** The id by which a Z-Wave device is commanded. */
  interfaceId?: string | undefined;
}

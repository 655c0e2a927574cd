import { SETTINGS } from '#platform/settings';
import { encodePart } from '#core/texts/encode';
import { isEmpty } from './address.ts';
import { convertToMode, type NotificationModeFlags } from './notification-mode.ts';

/** The parameters of a call; see params.ts for what each request needs. */
export type RequestParams = Readonly<Record<string, unknown>>;

/** What rows are made of: JSON with places. */
export type Json = string | number | boolean | null | readonly Json[] | { readonly [name: string]: Json };

/** The values of one call, by the places that they fill. */
export class Values {
  readonly body: Readonly<Record<string, unknown>>;
  private readonly params: RequestParams;

  constructor(params: RequestParams) {
    this.params = params;
    this.body = fieldsOf(params['body']);
  }

  at(place: string): unknown {
    switch (place) {
      case 'apiKey':
        return SETTINGS.ajaxApiKey;
      case 'path':
        return this.accountPath();
      case 'urlEnd':
        return String(this.body['state'] ?? '')
          .toLowerCase()
          .replace(/^(away|home)$/, 'arm_$1');
      case 'action':
        return this.body['type'] === 'add' ? 'ADD_DEVICE_TO_IOT_GATEWAY' : 'REMOVE_DEVICE_FROM_IOT_GATEWAY';
      case 'mode':
        return this.body['Simple'] === true ? convertToMode(this.body['data'] as NotificationModeFlags) : this.body['mode'];
      default:
        return place.startsWith('body.') ? this.body[place.slice(5)] : this.params[place];
    }
  }

  /** A text with its places filled. One that is nothing but a place becomes the value itself, with its type. */
  fill(text: string): unknown {
    const only = /^\{([^{}]*)\}$/.exec(text)?.[1];
    return only === undefined ? text.replace(/\{(.*?)\}/g, (_, place: string) => String(this.marked(place) ?? '')) : this.marked(only);
  }

  json(part: Json): unknown {
    if (typeof part === 'string') return this.fill(part);
    if (typeof part !== 'object' || part === null) return part;
    if (Array.isArray(part)) return part.map((item: Json) => this.json(item));
    const { '...': others, ...own } = part as Record<string, Json>;
    const fields = Object.fromEntries(Object.entries(own).map(([name, value]) => [name, this.json(value)]));
    return others ? { ...fields, ...fieldsOf(this.json(others)) } : fields;
  }

  /** `{x?}` is left out when empty, `{x|text}` becomes the text. */
  private marked(place: string): unknown {
    const [, name = '', mark, instead] = /^([^?|]*)([?|]?)(.*)$/.exec(place) ?? [];
    const value = this.at(name);
    return mark && isEmpty(value) ? (mark === '|' ? instead : undefined) : value;
  }

  private accountPath(): string {
    const { email, phone, proUser } = this.body;
    const [name, value] = email ? ['login', email] : ['phone', phone];
    return value ? `/${proUser ? 'pro' : 'user'}?${name}=${encodePart(String(value))}` : '';
  }
}

const fieldsOf = (value: unknown) => (typeof value === 'object' && value !== null ? value : {}) as Record<string, unknown>;

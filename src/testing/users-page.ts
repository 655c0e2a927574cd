import { ActivatedRoute, convertToParamMap } from '@angular/router';
import { BehaviorSubject } from 'rxjs';
import { vi } from 'vitest';
import { Http } from '#platform/network/http';
import { AuthService } from '#core/accounts/auth.service';
import { emptyAccount, type SystemUserEntry } from '#core/records/records';
import { Navigation } from '#core/screen/navigation';
import { SdkService } from '#sdk/sdk.service';
import { UsersPage } from '#pages/users/users.page';
import { BackOffice } from './back-office.ts';
import { appear, click, enterPage, settle, type } from './page.ts';

export const anna: SystemUserEntry = { email: 'anna@example.com', emailStatus: 'Active', owner: true, userCode: '1234' };
export const kari: SystemUserEntry = { email: 'kari@example.com', emailStatus: 'Pending', owner: false, userCode: '2345' };
export const invitation = (email: string, pin: string) => ({
  email,
  pin,
  token: `of ${pin}`,
  expired: '2030-01-01T00:00:00Z',
  panelId: 'home',
  vendor: 'crow',
  serialNumber: 'AABB',
});

export const sdk = {
  getUsers: vi.fn(),
  getPanelUsers: vi.fn(),
  addUser: vi.fn(),
  updateUser: vi.fn(),
  deleteUser: vi.fn(),
  getHubInfo: vi.fn(),
  bindUserToHub: vi.fn(),
  panelLogin: vi.fn(),
};
export const http = { send: vi.fn() };
export const toRoot = vi.fn();
let office: BackOffice;
let query: BehaviorSubject<ReturnType<typeof convertToParamMap>>;

/** What the back office keeps of the open panel. */
export const setRecord = (...system: ConstructorParameters<typeof BackOffice>): BackOffice => (office = new BackOffice(...system));
export const setQuery = (more: Record<string, string>): void => query.next(convertToParamMap(more));

/** Stands at the top of each file that tests the page. */
export function withUsersPage(): void {
  beforeEach(() => {
    for (const call of [...Object.values(sdk), http.send, toRoot]) call.mockReset().mockResolvedValue(undefined);
    sdk.getPanelUsers.mockResolvedValue({ results: [] });
    query = new BehaviorSubject(convertToParamMap({}));
  });
  afterEach(async () => {
    for (const modal of document.querySelectorAll('ion-modal')) await modal.dismiss(undefined, 'ended');
  });
}

export async function open(key: string, email = anna.email, more: object = {}): Promise<HTMLElement> {
  localStorage.setItem('app.user', JSON.stringify({ ...emptyAccount(), uid: 'me', email }));
  sessionStorage.setItem('signed-in', 'me');
  const stored = {
    macAndName: key,
    access_token: 'T',
    serverUrl: 'pm.example.com',
    serverVersion: 9,
    userToken: 'U',
    sessionToken: 'S',
    ajaxToken: 'A',
    ajaxUID: 'anna',
  };
  for (const [name, value] of Object.entries({ ...stored, ...more })) {
    sessionStorage.setItem(`app.${name}`, JSON.stringify(value));
    localStorage.setItem(`app.${name}`, JSON.stringify(value));
  }
  const providers = [
    office.provider,
    { provide: SdkService, useValue: sdk },
    { provide: Http, useValue: http },
    { provide: AuthService, useValue: { signedInIdToken: async () => 'me' } },
    { provide: Navigation, useValue: { toRoot } },
    { provide: ActivatedRoute, useValue: { queryParamMap: query } },
  ];
  const page = await enterPage(UsersPage, { providers });
  await settle();
  return page;
}
export const rows = (page: HTMLElement) =>
  [...page.querySelectorAll('app-person-row')].map(row =>
    [...row.querySelectorAll('.row-icon, h3, p, .with-buttons')]
      .map(part => part.textContent.replace(/\s+/g, ' ').trim())
      .join(' ')
      .trim(),
  );
export const tools = (page: HTMLElement) => page.querySelector('.page-tools ion-button')?.textContent.trim();

export async function invite(page: HTMLElement, fields: Record<string, string>): Promise<HTMLElement> {
  await click(page, '.page-tools ion-button');
  const form = await appear(document.body, 'ion-modal', 'Invite user');
  for (const [name, value] of Object.entries(fields)) await type(form, name === 'email' ? 'app-email-field' : `[formControlName=${name}]`, value);
  await click(form, '.page-foot ion-button', 'Invite');
  return form;
}

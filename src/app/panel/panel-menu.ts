import { Injectable, inject, signal } from '@angular/core';
import { Store } from '#platform/store';

/** One entry of the side menu of an open panel. */
export interface NavItem {
  /** Also the child route of its page. Empty: a gap between the entries. */
  id: string;
  label: string;
  url: string;
  icon: string;
  hidden?: boolean;
  disabled?: boolean;
}

/** The side menu of the open panel. The shell fills and shows it; pages may change its entries. */
@Injectable({ providedIn: 'root' })
export class PanelMenu {
  private readonly store = inject(Store);

  readonly navList = signal<readonly NavItem[]>([]);

  /** Shows an entry, also one that is `disabled` and takes no tap. */
  enableNavItem(id: string): void {
    this.change(item => (item.id === id ? { ...item, hidden: false } : item));
  }

  /** Hides an entry. */
  disableNavItem(id: string): void {
    this.change(item => (item.id === id ? { ...item, hidden: true } : item));
  }

  /** The place of an entry in `navList`; -1 when there is none. */
  checkNavItemExists(id: string): number {
    return this.navList().findIndex(item => item.id === id);
  }

  /** Hides the groups for help from people who don't share their position: the groups need it. */
  async checkIfConfirmed(): Promise<void> {
    if ((await this.store.get('gps_tracking')) === false) this.disableNavItem('zadazo-ra-zeru');
  }

  /** Without a connection to the panel only its control page and the ways out lead anywhere. */
  setReachable(isReachable: boolean): void {
    const always = ['', 'control', 'switch-panel', 'logout'];
    this.change(item => (always.includes(item.id) ? item : { ...item, disabled: !isReachable }));
  }

  private change(edit: (item: NavItem) => NavItem): void {
    this.navList.update(items => items.map(edit));
  }
}

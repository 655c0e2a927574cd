import { Injectable, inject } from '@angular/core';
import { LoggerService } from '#core/screen/logger.service';
import { Modals } from '#core/screen/modals';
import type { Position } from '#ui/map/map.component';

/** Gives the open panel another place on the map. */
@Injectable()
export class PanelPlace {
  private readonly logger = inject(LoggerService);
  private readonly modals = inject(Modals);

  /** `read` tells where it stands now, `save` stores the new place. Answers whether it was changed. */
  async change(
    read: () => Promise<Partial<Record<'latitude' | 'longitude', number | null>> | undefined>,
    save: (position: Position) => Promise<void>,
  ): Promise<boolean> {
    try {
      const { LocationSelectorPage } = await import('#ui/map/location-selector.page');
      const myLocation = async () => {
        const { latitude, longitude } = (await read()) ?? {};
        return { lat: latitude ?? null, lng: longitude ?? null };
      };
      const position = await this.modals.open(LocationSelectorPage, { icon: 'pin', myLocation }, { cssClass: 'fullSizeModal' });
      if (!position) return false;
      await save(position);
      this.logger.say('LOCATION_CHANGED', 2000);
      return true;
    } catch (error) {
      this.logger.tell(error);
      return false;
    }
  }
}

import { Injectable, inject } from '@angular/core';
import { Documents, isRefused } from '#platform/documents';
import { LoggerService } from './logger.service.ts';

export const HOMES_WITH_RULES = 'AutomationRules';
export const peopleWithRules = (panelId: string) => `${HOMES_WITH_RULES}/${panelId}/Users`;
export const rulesOf = (panelId: string, uid: string) => `${peopleWithRules(panelId)}/${uid}/Rules`;

/** What homes do by themselves, as somebody has told them. */
@Injectable({ providedIn: 'root' })
export class HomeRules {
  private readonly documents = inject(Documents);
  private readonly logger = inject(LoggerService);

  /** Who leaves a home must not go on disarming it. Where the backend doesn't allow it, owners can still stop them one by one. */
  async deleteAllOf(panelId: string, uid: string): Promise<void> {
    const collection = rulesOf(panelId, uid);
    try {
      const rules = await this.documents.find(collection);
      await Promise.all(rules.map(({ id }) => this.documents.delete(collection, id)));
    } catch (error) {
      if (!isRefused(error)) throw error;
      void this.logger.handleError(error);
    }
  }
}

import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { leaveScreen } from '@/components/leave-screen';
import { onSyncFinished } from '@/lib/sync-request';
import {
  initPushNotifications,
  keepPushRegistered,
  registerPushAddress,
  routeForNotice,
  setPushHandlers,
  setPushIdentity,
} from '@/services/settings/push-notification.service';
import { announcePushMessage } from '@/stores/order-alerts';

/** Announces orders that come from outside. There while somebody works online; draws nothing. */
export default function PushNotificationBridge({ userId, outletId }: { userId: string; outletId: string }) {
  const navigate = useNavigate();
  const open = useEffectEvent((jenis: string | undefined) =>
    leaveScreen(() => void navigate(routeForNotice(jenis))),
  );

  useEffect(() => {
    setPushHandlers({
      onMessage: ({ title, body, data }) => announcePushMessage({ title, body, orderId: data.order_id }),
      onOpened: ({ data }) => open(data.jenis),
    });
    void initPushNotifications().then(registerPushAddress);
    return onSyncFinished(() => void keepPushRegistered());
  }, []);

  useEffect(() => void setPushIdentity(userId, outletId), [userId, outletId]);
  return null;
}

import type { AppBannerAction, AppBannerView } from '@orvend/shared-ui';
import type { RunBannerView } from '@orvend/workflow-utils';

/** How a finished run reads as a banner with its buttons. */
export function bannerView(run: RunBannerView): AppBannerView {
  const { tone, title, body, fix, secondary, openLabel, open } = run;
  const actions: AppBannerAction[] = [
    ...(fix ? [{ id: 'fix', label: fix.label, emphasis: 'primary' as const }] : []),
    ...(secondary ? [{ id: 'secondary', label: secondary.label }] : []),
    ...(openLabel ? [{ id: 'open', label: openLabel, icon: open }] : []),
  ];
  return {
    tone,
    title,
    ...(body && { body }),
    ...(actions.length > 0 && { actions }),
    dismissible: true,
    ...(run.offerAutomation && { secondRow: AUTOMATION_OFFER }),
  };
}

const AUTOMATION_OFFER: NonNullable<AppBannerView['secondRow']> = {
  title: 'Run automatically?',
  actions: [
    { id: 'orvend-dismiss', label: 'Not now', emphasis: 'quiet' },
    { id: 'orvend-accept', label: 'Turn on', emphasis: 'primary' },
  ],
};

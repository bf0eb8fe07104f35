export { createSubscription, type Subscription } from './subscription.ts';

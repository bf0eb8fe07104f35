/** As the local backend knows them. */
export interface User {
  email: string;
  user_id?: number | string;
}

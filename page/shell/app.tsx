import { useEffect } from 'react';
import { createHashRouter, RouterProvider } from 'react-router';
import { StartScreen } from './start-screen.tsx';

// The route stands in the fragment: the page is one file at one address.
const router = createHashRouter([{ path: '*', element: <StartScreen /> }]);

export function App() {
  useEffect(() => {
    window.postMessage({ payload: 'removeLoading' }, window.origin);
  }, []);
  return <RouterProvider router={router} />;
}

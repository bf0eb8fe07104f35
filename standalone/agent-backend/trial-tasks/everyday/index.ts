import type { Task } from '../task.ts';
import { addUpInvoices } from './add-up-invoices/task.ts';
import { addUpLetters } from './add-up-letters/task.ts';
import { answerDirectly } from './answer-directly/task.ts';
import { answerFollowUp } from './answer-follow-up/task.ts';
import { askWhichLetter } from './ask-which-letter/task.ts';
import { bookDay } from './book-day/task.ts';
import { bookTable } from './book-table/task.ts';
import { cancelClasses } from './cancel-classes/task.ts';
import { changeFee } from './change-fee/task.ts';
import { changeSetting } from './change-setting/task.ts';
import { chartSales } from './chart-sales/task.ts';
import { checkRents } from './check-rents/task.ts';
import { chooseLamp } from './choose-lamp/task.ts';
import { chooseOffer } from './choose-offer/task.ts';
import { compareLeases } from './compare-leases/task.ts';
import { dateLetters } from './date-letters/task.ts';
import { fillInForm } from './fill-in-form/task.ts';
import { findFrequentError } from './find-frequent-error/task.ts';
import { findWrongRecipe } from './find-wrong-recipe/task.ts';
import { finishCookbook } from './finish-cookbook/task.ts';
import { followTrail } from './follow-trail/task.ts';
import { goOnAfterStop } from './go-on-after-stop/task.ts';
import { joinCourse } from './join-course/task.ts';
import { listReturns } from './list-returns/task.ts';
import { lookUpPrices } from './look-up-prices/task.ts';
import { mendFailingTest } from './mend-failing-test/task.ts';
import { orderPart } from './order-part/task.ts';
import { pickSeat } from './pick-seat/task.ts';
import { readNewsletter } from './read-newsletter/task.ts';
import { readReceipt } from './read-receipt/task.ts';
import { readScan } from './read-scan/task.ts';
import { readTimetable } from './read-timetable/task.ts';
import { removeDuplicates } from './remove-duplicates/task.ts';
import { renameScans } from './rename-scans/task.ts';
import { rentBoat } from './rent-boat/task.ts';
import { replaceName } from './replace-name/task.ts';
import { searchLog } from './search-log/task.ts';
import { seatGuests } from './seat-guests/task.ts';
import { sortDownloads } from './sort-downloads/task.ts';
import { sortPhotos } from './sort-photos/task.ts';
import { sumUpMeetings } from './sum-up-meetings/task.ts';
import { translateLetter } from './translate-letter/task.ts';
import { useAddressBook } from './use-address-book/task.ts';
import { waitForExport } from './wait-for-export/task.ts';

/** By the names of their folders. */
export const everydayTasks: Record<string, Task> = {
  'sum-up-meetings': sumUpMeetings,
  'rename-scans': renameScans,
  'mend-failing-test': mendFailingTest,
  'chart-sales': chartSales,
  'fill-in-form': fillInForm,
  'compare-leases': compareLeases,
  'answer-follow-up': answerFollowUp,
  'answer-directly': answerDirectly,
  'remove-duplicates': removeDuplicates,
  'add-up-invoices': addUpInvoices,
  'translate-letter': translateLetter,
  'read-receipt': readReceipt,
  'look-up-prices': lookUpPrices,
  'sort-downloads': sortDownloads,
  'replace-name': replaceName,
  'ask-which-letter': askWhichLetter,
  'choose-offer': chooseOffer,
  'find-frequent-error': findFrequentError,
  'change-setting': changeSetting,
  'use-address-book': useAddressBook,
  'wait-for-export': waitForExport,
  'date-letters': dateLetters,
  'add-up-letters': addUpLetters,
  'go-on-after-stop': goOnAfterStop,
  'sort-photos': sortPhotos,
  'finish-cookbook': finishCookbook,
  'follow-trail': followTrail,
  'list-returns': listReturns,
  'read-timetable': readTimetable,
  'search-log': searchLog,
  'seat-guests': seatGuests,
  'book-table': bookTable,
  'cancel-classes': cancelClasses,
  'join-course': joinCourse,
  'order-part': orderPart,
  'rent-boat': rentBoat,
  'choose-lamp': chooseLamp,
  'pick-seat': pickSeat,
  'book-day': bookDay,
  'check-rents': checkRents,
  'read-newsletter': readNewsletter,
  'read-scan': readScan,
  'find-wrong-recipe': findWrongRecipe,
  'change-fee': changeFee,
};

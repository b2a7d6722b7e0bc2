// The articles of the order on which a query stands, with a picture of the selected one. As long as
// one of them is being edited, the order is, too. Whatever changes them becomes its amount.
#pragma once

#include "linelist.h"
#include "vbutton.h"
#include "vdatatarget.h"
#include "vdialog.h"
#include "vpicturebox.h"

class OrderFields;

class OrderLines : public VModelessDialog {
    VCLASS(OrderLines, VModelessDialog)
public:
    // Articles are added to orders that have been saved, which is left to the fields.
    OrderLines(VQuery& orders, OrderFields& fields);

    // Reads them again, and selects the same one.
    void Read();

private:
    bool Bind(VWindow*, VEventData*);
    bool StateChanged(VObject*, VDataAvailableEventData* data);
    bool OrderLeft(VObject*, VValidateDataEventData* data);
    bool HasArticle() const;
    bool HasQuantity() const;
    bool LineLeft(VObject*, VValidateDataEventData* data);
    bool LineRefused(VObject*, VDatabaseErrorEventData* data);
    bool LineChosen(VObject*, VEventData*);
    bool LineTyped(VObject*, VEventData*);
    bool Add(VObject*, VEventData*);
    bool Remove(VObject*, VEventData*);
    bool KeyPressed(VObject*, VKeyPressEventData* data);
    bool AmountGivenUp(VObject*, VUserEventData* data);
    bool Ended(VWindow*, VEventData*);

    void ReadAndSelect(int32_t line);
    void OrderChanged(bool isShown);
    void LineChanged();
    void HoldOrder();
    void SumUp();

    VQuery& fOrders;
    OrderFields& fFields;
    VQuery fLines, fPictures;
    VDataTarget fOrder{this, VDataTargetType::Navigator};
    VDataTarget fLine{this, VDataTargetType::Navigator};
    long fNumber = 0;         // of the order whose lines are shown
    VString fPictured;        // the article
    bool fIsEditing = false;  // a line
    bool fIsStored = false;   // as far as it was edited
    bool fIsLeaving = false;  // the order, which is stored then
    bool fIsSummed = false;   // the order, whose amount isn't stored yet
    long fUnsummed = 0;       // the order whose amount was given up

    LineList fList{fLines};
    VCommandButton fAdd, fRemove;
    VPictureBox fPicture;
};

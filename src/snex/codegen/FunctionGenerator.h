#pragma once

#include "snex/codegen/AsmInlineData.h"
#include "snex/nodes/NodeVisitor.h"
#include "snex/types/WrapType.h"

namespace snex::jit
{

/** Emits the code of one function. These rules hold:

    A scalar variable has one register as long as the function runs, made where the variable is defined; a reference to it is the same
    register. Members of classes and objects lie in memory: whoever reads one loads it, and whoever writes one stores it at once.
    Objects that belong to the function lie in the class data as well: no function calls itself, and whatever knows their address may
    do so for ever.

    Loops keep the members that they write in registers, see LoopRegisters. */
class FunctionGenerator final : private Operations::NodeVisitor
{
public:
    FunctionGenerator (Operations::Function&, BaseCompiler&, asmjit::x86::Compiler&);

    void generate();

private:
    using Expression = Operations::Expression;
    using Statement = Operations::Statement;
    using Reg = CodeBuilder::Reg;
    using Gp = CodeBuilder::Gp;
    using Mem = CodeBuilder::Mem;

    /** Where something lies that can be written: in a register or in memory. */
    struct Place
    {
        bool isRegister() const noexcept        { return reg.isValid(); }
        Place getMember (size_t offset) const;

        Reg reg;
        Mem memory;

        /** The offset in the class data, if that is the only way to say it. Otherwise -1 */
        int64_t member = -1;
    };

    /** A member of the class that a loop keeps in a register. Memory has its value too, or gets it when the loop ends. */
    struct LoopRegister
    {
        int64_t member;
        ValueKind kind;
        bool isStoredLate;
        const WrapType* index;          // if it is a wrap that is always the number of an element
        Reg reg;
    };

    /** What the body of a loop writes into memory. */
    struct LoopWrites
    {
        std::vector<LoopRegister> members;          // of the class, without a register yet
        std::vector<int64_t> membersOfObjects;      // those of them that may be read as a part of an object
        bool hasUnknownNumbers = false, hasUnknownObjects = false;
    };

    /** A number that a loop wants in all lanes of a float4 and doesn't change. */
    struct Broadcast
    {
        const Variable* variable;
        Reg lanes;
    };

    struct LoopLabels
    {
        const Operations::Loop* loop;
        asmjit::Label continuePoint, end;
    };

    struct InlinedFunction
    {
        const Operations::StatementBlock* block;
        asmjit::Label end;
        Reg result;
    };

    /** A variable's register that a called function gets as a reference, and the memory that stands for it meanwhile. */
    struct Spill
    {
        Reg reg;
        Mem memory;
        ValueKind kind;
    };

    //==============================================================================
    void bindArguments (asmjit::FuncNode&);
    asmjit::FuncSignatureBuilder createSignature (const FunctionEntry&, bool hasObject) const;

    Value evaluate (Expression&);
    void run (Statement& s)                     { s.accept (*this); }
    void runChildren (Statement&);

    /** Makes a value last while another node is evaluated, which may change variables. */
    Value hold (const Value&, ValueKind, Statement& next);

    //==============================================================================
    Place getPlace (Expression&);
    Place getBriefPlace (Expression&);
    Place getElement (Operations::Subscript&, bool isBrief = false);
    Gp getIndex (Expression& wrap, bool isBrief);
    Place getBlockElement (Operations::Subscript&);
    Place& getVariablePlace (Variable&);
    Mem getMemory (Expression&);
    Gp getBlock (Expression&);

    Value load (const Place&, const TypeDescriptor&);
    Value loadWrap (Expression&);
    void store (const Place&, const Value&, ValueKind);

    /** Finds room in the class data. */
    Place reserve (size_t size);

    void findAddressedVariables();
    bool isAddressed (const Variable& v) const      { return std::find (addressedVariables.begin(), addressedVariables.end(), &v) != addressedVariables.end(); }
    void define (Variable&, const Value& firstValue);
    void bindReference (Variable&, Expression& target);
    void initialise (const Place&, const ComplexType&, const InitialiserList&);
    void assignWrap (const Place&, const WrapType&, const Value&);
    void limitWrap (const Reg&, const WrapType&);
    bool countWrap (Expression& target, const WrapType&, Expression& value);
    void assignCopy (const Place& target, const TypeDescriptor&, Expression& source);
    void assignObject (const Place& target, const TypeDescriptor&, Expression& value);

    //==============================================================================
    void jumpIfFalse (Expression& condition, const asmjit::Label&);
    void checkAbortFlag();
    void loadElements (Operations::Loop&, const Gp& first, const Gp& end, const asmjit::Label& ifEmpty);

    void keepMembersInRegisters (Operations::Loop&);
    LoopWrites findWrites (Operations::Loop&) const;
    void addWrite (LoopWrites&, Expression& target, bool storesLate) const;
    std::optional<size_t> findMember (Expression&) const;
    bool isUnknownNumber (Expression&) const;
    bool mayWriteLanes (Statement&, int64_t member) const;
    bool canStoreLate (Operations::Loop&) const;
    void store (const LoopRegister&);
    LoopRegister* findLoopRegister (int64_t member);
    void load (const LoopRegister&);
    void reloadLoopRegisters();

    void broadcastBeforeLoop (Operations::Loop&);
    static const Variable* findVariable (const Expression&);

    //==============================================================================
    void callFunction (Operations::FunctionCall&);
    void callInliner (Operations::FunctionCall&);
    asmjit::Operand passArgument (Operations::FunctionCall&, int index, std::vector<Spill>&);
    void storeSpills (const std::vector<Spill>&);
    void storeWatchedVariables (Operations::FunctionCall&);

    //==============================================================================
    void visit (Operations::Immediate&) override {}
    void visit (Operations::Noop&) override {}
    void visit (Operations::VariableReference&) override;
    void visit (Operations::InlinedArgument&) override;
    void visit (Operations::InlinedParameter&) override;
    void visit (Operations::SyntaxTree&) override;
    void visit (Operations::StatementBlock&) override;
    void visit (Operations::Assignment&) override;
    void visit (Operations::BinaryOp&) override;
    void visit (Operations::Compare&) override;
    void visit (Operations::LogicalNot&) override;
    void visit (Operations::TernaryOp&) override;
    void visit (Operations::Cast&) override;
    void visit (Operations::Negation&) override;
    void visit (Operations::Increment&) override;
    void visit (Operations::DotOperator&) override;
    void visit (Operations::Subscript&) override;
    void visit (Operations::CastedSimd&) override;
    void visit (Operations::MemoryReference&) override;
    void visit (Operations::ReturnStatement&) override;
    void visit (Operations::IfStatement&) override;
    void visit (Operations::Loop&) override;
    void visit (Operations::ControlFlowStatement&) override;
    void visit (Operations::FunctionCall&) override;
    void visit (Operations::ComplexTypeDefinition&) override;

    void readPlace (Expression& e)              { result = load (getBriefPlace (e), e.getType()); }
    void evaluateLogicalOp (Operations::BinaryOp&);
    void runInlinedFunction (Operations::StatementBlock&);
    Value evaluateLanes (Expression&);

    Operations::Function& function;
    BaseCompiler& compiler;
    CodeBuilder gen;
    asmjit::x86::Compiler& cc;
    ClassScope& classScope;

    Gp classData, object;
    Value result;                               // of the expression that was visited last

    std::vector<Place> places;                  // by Variable::slot
    std::vector<Variable*> namedVariables;      // what a breakpoint shows: those that exist where code is generated now
    std::vector<const Variable*> addressedVariables;        // float4 that can't stay in a register
    std::vector<LoopLabels> loops;
    std::vector<LoopRegister> loopRegisters;
    std::vector<Broadcast> broadcasts;
    std::vector<InlinedFunction> inlinedFunctions;
    const bool canBeAborted;
};

} // namespace snex::jit
